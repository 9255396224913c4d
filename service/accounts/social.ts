/**
 * Signing in through an outside provider. The client starts a sign-in and sends the person to the provider; the
 * provider's answer comes back as a receipt, which is worth something only together with the client's verifier.
 */
import * as v from "valibot";
import { ApiFailure } from "../failure";
import type { Answer, Call } from "../http";
import type { Routes } from "../router";
import { digest, matchesDigest, newToken } from "../secrets";
import type { Service } from "../service";
import { addAccount, isTaken, tellOwner } from "./accounts";
import { provenDevice } from "./device-proof";
import { refuseEnded } from "./ended-accounts";
import * as field from "./fields";
import { confirmPassword } from "./passwords";
import type { AccountRecord, Provider, ProviderIdentity } from "./records";
import { checkInvitation } from "./registration";
import {
  endSessions,
  hasJustSignedIn,
  openAccountSession,
  type SignedInAccount,
  signedInAccount,
} from "./sessions";
import { ownDevice } from "./sign-in";
import {
  appReturnPage,
  PROVIDER_NAMES,
  type ProviderResult,
  providerPage,
  windowReturnPage,
} from "./social-pages";
import { afterSecondStep } from "./two-step";

const PROVIDERS = ["google", "apple", "discord"] as const satisfies Provider[];
const LIFETIME_MS = 10 * 60_000;

interface SocialSignIn {
  id: string;
  provider: Provider;
  challenge: string;
  /** Where the answer goes: to the app by its link, or to the page that opened the window. */
  platform: "android" | "web";
  /** The account that connects a provider; none for signing in. */
  accountId: string | null;
  expiresAt: number;
  receipt: string | null;
  person: { email: string; name: string } | null;
}

function signInTable({ store }: Service) {
  return store.table<SocialSignIn>("socialSignIns");
}

const proofBody = v.object({ password: v.optional(field.password), totpCode: v.optional(field.code) });
const startBody = v.object({
  provider: v.picklist(PROVIDERS),
  challenge: v.pipe(v.string(), v.regex(/^[\w-]{43}$/)),
  platform: v.picklist(["android", "web"]),
  mode: v.optional(v.picklist(["login", "link"]), "login"),
  ...proofBody.entries,
});
const personForm = v.object({ email: field.email, name: field.displayName });
const completeBody = v.object({
  id: v.string(),
  verifier: v.string(),
  receipt: v.string(),
  deviceName: field.deviceName,
  inviteCode: v.optional(field.code),
  totpCode: v.optional(field.code),
  device: v.optional(field.deviceProof),
});

export function socialRoutes(service: Service): Routes {
  const signIns = signInTable(service);

  function waiting(id: string): SocialSignIn {
    const signIn = signIns.get(id);
    if (signIn && signIn.expiresAt > service.now()) return signIn;
    throw new ApiFailure(404, "expired", "This sign-in has expired. Please try again.");
  }

  return {
    "GET /v2/auth/social/config": () => ({ providers: PROVIDERS, googleClientId: null }),

    "POST /v2/auth/social/start": async (call) => {
      const { provider, challenge, platform, mode, password, totpCode } = await call.json(startBody);
      const begin = (accountId: string | null) => {
        signIns.removeWhere(({ expiresAt }) => expiresAt <= service.now());
        const [id, expiresAt] = [newToken(), service.now() + LIFETIME_MS];
        signIns.put({ id, provider, challenge, platform, accountId, expiresAt, receipt: null, person: null });
        return { id, authorizeUrl: `${call.origin}/v2/auth/social/authorize/${id}`, expiresAt };
      };
      if (mode === "login") return service.store.together(() => begin(null));
      const signedIn = signedInAccount(service, call);
      await confirmOwner(service, call, signedIn, password);
      const { id } = signedIn.account;
      return service.store.together(() => afterSecondStep(service, id, totpCode, () => begin(id)));
    },

    "GET /v2/auth/social/authorize/:id": (call) => providerPage(waiting(call.param("id")).provider),

    "POST /v2/auth/social/authorize/:id": async (call) => {
      const signIn = waiting(call.param("id"));
      const form = Object.fromEntries(await call.form(4096));
      if (form.decision !== "continue") return leave(signIn, call.url, { error: "cancelled" });
      const person = v.safeParse(personForm, form);
      if (!person.success || signIn.receipt !== null)
        return leave(signIn, call.url, { error: "verification_failed" });
      const receipt = newToken();
      signIns.update(signIn.id, { receipt: digest(receipt), person: person.output });
      return leave(signIn, call.url, { receipt });
    },

    "POST /v2/auth/social/complete": async (call) => {
      const body = await call.json(completeBody);
      const signIn = waiting(body.id);
      const { person, provider } = signIn;
      const proven = signIn.receipt && matchesDigest(body.receipt, signIn.receipt);
      if (!person || !proven || !matchesDigest(body.verifier, signIn.challenge)) {
        throw new ApiFailure(403, "invalid_receipt", "This sign-in couldn't be checked. Please try again.");
      }
      if (signIn.accountId !== null) {
        const { account } = signedInAccount(service, call);
        if (account.id !== signIn.accountId) throw otherAccount();
        service.store.together(() => {
          connect(service, account.id, provider, person.email);
          signIns.remove(signIn.id);
        });
        const subject = `Your Vantro account opens with ${PROVIDER_NAMES[provider]}, too, from now on`;
        tellOwner(service, account, subject);
        return { linked: true };
      }
      if (body.device) refuseEnded(service, body.device.deviceId);
      const known = accountOfPerson(service, provider, person.email);
      // A browser that comes back to its account mustn't get another one instead.
      if (!known && body.device) throw notConnected();
      const device = body.device ? await provenDevice(service, body.device) : null;
      const deviceId = known ? ownDevice(known, device) : null;
      return service.store.together(() => {
        // Somebody else may have used the receipt while the device was checked.
        signIns.remove(waiting(signIn.id).id);
        const account = known ?? joinWithProvider(service, provider, person, body.inviteCode);
        return afterSecondStep(service, account.id, body.totpCode, () => {
          return { grant: openAccountSession(service, account, deviceId, body.deviceName) };
        });
      });
    },

    "GET /v2/account/identities": (call) => {
      const { account } = signedInAccount(service, call);
      const identities = account.identities.map(({ provider, email, connectedAt }) => {
        return { provider, email, connectedAt };
      });
      return { password: account.password !== null, identities, providers: PROVIDERS };
    },

    "DELETE /v2/account/identities/:provider": async (call) => {
      const proof = await call.json(proofBody);
      const signedIn = signedInAccount(service, call);
      const isMeant = ({ provider }: ProviderIdentity) => provider === call.param("provider");
      // The first answer may have been lost.
      if (!signedIn.account.identities.some(isMeant)) return { ok: true };
      await confirmOwner(service, call, signedIn, proof.password);
      const { account, session } = signedInAccount(service, call);
      const identities = account.identities.filter((identity) => !isMeant(identity));
      if (account.password === null && identities.length === 0) {
        const message = "That is your only way to sign in. Connect another one or set a password first.";
        throw new ApiFailure(409, "last_method", message);
      }
      const disconnect = () => {
        service.accounts.update(account.id, { identities });
        endSessions(service, ({ id, accountId }) => accountId === account.id && id !== session.id);
      };
      service.store.together(() => afterSecondStep(service, account.id, proof.totpCode, disconnect));
      return { ok: true };
    },
  };
}

/** Sends the person back to the client with the provider's answer. */
function leave({ id, platform }: SocialSignIn, address: URL, result: ProviderResult): Answer {
  if (platform === "web") return windowReturnPage(id, result);
  return appReturnPage(`vantro://auth/callback#${new URLSearchParams({ id, ...result })}`, address);
}

async function confirmOwner(
  service: Service,
  call: Call,
  { account, session }: SignedInAccount,
  password: string | undefined,
): Promise<void> {
  if (password) await confirmPassword(service, call, account, password);
  else if (!hasJustSignedIn(service, session)) {
    const message = "Enter your password, or sign in again and come back within five minutes.";
    throw new ApiFailure(403, "invalid_credentials", message);
  }
}

/** The stand-in provider knows people by their address. */
function accountOfPerson(service: Service, provider: Provider, subject: string): AccountRecord | undefined {
  return service.accounts.find(({ identities }) =>
    identities.some((identity) => identity.provider === provider && identity.subject === subject),
  );
}

function joinWithProvider(
  service: Service,
  provider: Provider,
  person: { email: string; name: string },
  inviteCode: string | undefined,
): AccountRecord {
  if (isTaken(service, person.email)) {
    // A provider's word for an address must not open an account that never agreed to that provider.
    throw new ApiFailure(
      409,
      "email_taken",
      "An account with that address exists. Sign in with your password, then connect this provider in Settings.",
    );
  }
  checkInvitation(service, inviteCode);
  return service.store.together(() => {
    service.accounts.removeWhere(({ email }) => email === person.email);
    const account = addAccount(service, { ...person, password: null, verified: true });
    return connect(service, account.id, provider, person.email);
  });
}

function connect(service: Service, accountId: string, provider: Provider, email: string): AccountRecord {
  const owner = accountOfPerson(service, provider, email);
  if (owner && owner.id !== accountId) throw otherAccount();
  const others = (service.accounts.get(accountId)?.identities ?? []).filter(
    (identity) => identity.provider !== provider,
  );
  const identity = { provider, subject: email, email, connectedAt: service.now() };
  return service.accounts.update(accountId, { identities: [...others, identity] });
}

function notConnected(): ApiFailure {
  return new ApiFailure(403, "not_connected", "That sign-in isn't connected to your Vantro account.");
}

function otherAccount(): ApiFailure {
  return new ApiFailure(409, "other_account", "That sign-in belongs to a different Vantro account.");
}

/** For an account that ends. */
export function forgetSocialSignIns(service: Service, { id, identities }: AccountRecord): void {
  const subjects = identities.map(({ subject }) => subject);
  signInTable(service).removeWhere(({ accountId, person }) => {
    return accountId === id || (person !== null && subjects.includes(person.email));
  });
}
