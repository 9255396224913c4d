/** Passkeys: made by a signed-in account, and good for signing in without the password. */
import type { AuthenticationResponseJSON, RegistrationResponseJSON } from "@simplewebauthn/server";
import * as v from "valibot";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import { newId } from "../secrets";
import type { Service } from "../service";
import { tellOwner } from "./accounts";
import * as field from "./fields";
import type { AccountRecord, PasskeyRecord } from "./records";
import { openAccountSession, signedInAccount } from "./sessions";

/** Knows every maker of keys and their certificates, which is much for a service that nobody asks for a passkey. */
const loadChecks = () => import("@simplewebauthn/server");

const CHALLENGE_LIFETIME_MS = 5 * 60_000;

interface PasskeyChallenge {
  challenge: string;
  rpId: string;
  /** The account that makes a passkey; none while signing in. */
  accountId: string | null;
  expiresAt: number;
}

function passkeyTable({ store }: Service) {
  return store.table<PasskeyRecord>("passkeys");
}

const optionsBody = v.object({ rpId: v.string() });
const credential = <T>() => v.custom<T>((value) => v.is(v.looseObject({ id: v.string() }), value));
const loginBody = v.object({
  challengeId: v.string(),
  response: credential<AuthenticationResponseJSON>(),
  deviceName: field.deviceName,
});
const addBody = v.object({
  challengeId: v.string(),
  response: credential<RegistrationResponseJSON>(),
  name: field.deviceName,
});

export function passkeyRoutes(service: Service): Routes {
  const passkeys = passkeyTable(service);
  const challenges = new Map<string, PasskeyChallenge>();

  function remember(challenge: string, rpId: string, accountId: string | null): string {
    const now = service.now();
    for (const [id, { expiresAt }] of challenges) if (expiresAt <= now) challenges.delete(id);
    const id = newId("chl");
    challenges.set(id, { challenge, rpId, accountId, expiresAt: now + CHALLENGE_LIFETIME_MS });
    return id;
  }

  /** What an answer to this challenge must match; each challenge takes one answer. */
  function expected(challengeId: string, accountId: string | null) {
    const known = challenges.get(challengeId);
    challenges.delete(challengeId);
    if (!known || known.accountId !== accountId || known.expiresAt <= service.now()) {
      throw new ApiFailure(400, "challenge_expired", "That took too long. Try again.");
    }
    const { challenge, rpId } = known;
    return { expectedChallenge: challenge, expectedRPID: rpId, expectedOrigin: originsOf(service, rpId) };
  }

  return {
    "POST /v2/auth/passkey/options": async (call) => {
      const { rpId } = await call.json(optionsBody);
      originsOf(service, rpId);
      const { generateAuthenticationOptions } = await loadChecks();
      const options = await generateAuthenticationOptions({ rpID: rpId, userVerification: "required" });
      return { challengeId: remember(options.challenge, rpId, null), options };
    },

    "POST /v2/auth/passkey/login": async (call) => {
      const { challengeId, response, deviceName } = await call.json(loginBody);
      const expectation = expected(challengeId, null);
      const passkey = passkeys.find(({ credentialId }) => credentialId === response.id);
      const account = passkey && service.accounts.get(passkey.accountId);
      if (!account) throw new ApiFailure(401, "unknown_passkey", "No Vantro account uses that passkey.");
      const { credentialId, counter, transports } = passkey;
      const publicKey = new Uint8Array(Buffer.from(passkey.publicKey, "base64"));
      const { verifyAuthenticationResponse } = await loadChecks();
      const result = await verifyAuthenticationResponse({
        ...expectation,
        response,
        credential: { id: credentialId, publicKey, counter, transports },
      }).catch(() => null);
      if (!result?.verified) {
        throw new ApiFailure(401, "invalid_passkey", "That passkey couldn't be checked. Try again.");
      }
      const { newCounter, credentialBackedUp } = result.authenticationInfo;
      const use = { counter: newCounter, synced: credentialBackedUp, lastUsedAt: service.now() };
      return service.store.together(() => {
        passkeys.update(passkey.id, use);
        return openAccountSession(service, account, null, deviceName);
      });
    },

    "GET /v2/account/passkeys": (call) => {
      const { account } = signedInAccount(service, call);
      const own = passkeys.filter(({ accountId }) => accountId === account.id);
      return { available: service.webOrigins.length > 0, passkeys: own.map(describePasskey) };
    },

    "POST /v2/account/passkeys/options": async (call) => {
      const { rpId } = await call.json(optionsBody);
      const { account } = signedInAccount(service, call);
      originsOf(service, rpId);
      const own = passkeys.filter(({ accountId }) => accountId === account.id);
      const { generateRegistrationOptions } = await loadChecks();
      const options = await generateRegistrationOptions({
        rpName: "Vantro",
        rpID: rpId,
        userID: new TextEncoder().encode(account.id),
        userName: account.email,
        userDisplayName: account.name,
        excludeCredentials: own.map(({ credentialId, transports }) => ({ id: credentialId, transports })),
        authenticatorSelection: { residentKey: "required", userVerification: "required" },
      });
      return { challengeId: remember(options.challenge, rpId, account.id), options };
    },

    "POST /v2/account/passkeys": async (call) => {
      const { challengeId, response, name } = await call.json(addBody);
      const { account } = signedInAccount(service, call);
      const expectation = expected(challengeId, account.id);
      const { verifyRegistrationResponse } = await loadChecks();
      const result = await verifyRegistrationResponse({ ...expectation, response }).catch(() => null);
      if (!result?.verified || passkeys.find(({ credentialId }) => credentialId === response.id)) {
        throw new ApiFailure(400, "invalid_passkey", "That passkey couldn't be checked. Try again.");
      }
      // The session may have ended while it was checked, and the account with it.
      signedInAccount(service, call);
      const { credential: made, credentialBackedUp } = result.registrationInfo;
      const passkey = passkeys.put({
        id: newId("key"),
        accountId: account.id,
        credentialId: made.id,
        publicKey: Buffer.from(made.publicKey).toString("base64"),
        counter: made.counter,
        transports: made.transports ?? [],
        name,
        createdAt: service.now(),
        lastUsedAt: null,
        synced: credentialBackedUp,
      });
      tellOwner(service, account, "A passkey was added to your Vantro account");
      return { passkey: describePasskey(passkey) };
    },

    "DELETE /v2/account/passkeys/:id": (call) => {
      const { account } = signedInAccount(service, call);
      const passkey = passkeys.get(call.param("id"));
      if (passkey?.accountId !== account.id) {
        throw new ApiFailure(404, "not_found", "That passkey was removed already.");
      }
      passkeys.remove(passkey.id);
      return { ok: true };
    },
  };
}

/** The pages that may use passkeys of this host name. */
function originsOf(service: Service, rpId: string): string[] {
  const origins = service.webOrigins.filter((origin) => new URL(origin).hostname === rpId);
  if (origins.length > 0) return origins;
  throw new ApiFailure(400, "unknown_origin", "Passkeys don't work on this address.");
}

function describePasskey({ id, name, createdAt, lastUsedAt, synced }: PasskeyRecord) {
  return { id, name, createdAt, lastUsedAt, synced };
}

/** For an account that ends, or those that were made since a certain time. */
export function forgetPasskeys(service: Service, account: AccountRecord, since = 0): void {
  passkeyTable(service).removeWhere(
    ({ accountId, createdAt }) => accountId === account.id && createdAt >= since,
  );
}
