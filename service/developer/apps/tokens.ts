/** Where an app trades the code that somebody came back with for tokens, as RFC 6749 and RFC 7636 have it. */
import { DAY_MS, HOUR_MS } from "../../../contract/time/durations";
import { ApiFailure } from "../../failure";
import { Answer, type Call } from "../../http";
import type { Routes } from "../../router";
import { digest, matchesDigest, newId, newToken } from "../../secrets";
import type { Service } from "../../service";
import { type AppSignInRecord, type SignInAppRecord, signInAppTables } from "./app-records";

const LARGEST_FORM = 16 * 1024;
/**
 * Counted from each trade or refresh. The app learns it in seconds, as expires_in.
 */
const ACCESS_LIFETIME_MS = HOUR_MS;
/**
 * Each refresh sets this end anew, so a sign-in that keeps being refreshed goes on, and one that
 * is left alone ends after 60 days.
 */
const REFRESH_LIFETIME_MS = 60 * DAY_MS;

type Form = ReadonlyMap<string, string>;

/** Libraries read these words, and not those of the service's other refusals. */
class Refusal extends Error {
  constructor(
    readonly code: "invalid_request" | "invalid_client" | "invalid_grant" | "unsupported_grant_type",
    message: string,
  ) {
    super(message);
  }

  answer({ request }: Call): Answer {
    const body = { error: this.code, error_description: this.message };
    // A code or refresh token that fails is the request's fault and gets 400. Only a client that
    // hasn't proved who it is gets 401.
    if (this.code !== "invalid_client") return Answer.json(body, 400);
    // Libraries read nothing else of an answer that has this.
    const isTried = request.headers.authorization !== undefined;
    return Answer.json(body, 401, isTried ? { "www-authenticate": 'Basic realm="Vantro"' } : {});
  }
}

export function tokenRoutes(service: Service): Routes {
  return {
    "POST /v2/oauth/token": async (call) => {
      // Read outside the try: what goes wrong here is an ApiFailure in the service's own form, not
      // one in the words that Libraries read.
      const form = await readForm(call);
      try {
        // This catch works because give isn't async. If it came to return a promise, it would have
        // to be awaited here, or a Refusal would get past.
        return give(service, call, form);
      } catch (error) {
        if (error instanceof Refusal) return error.answer(call);
        throw error;
      }
    },
  };
}

async function readForm(call: Call): Promise<URLSearchParams> {
  // The word boundary lets a charset follow the type. A request without the header counts as the
  // wrong type.
  const isForm = /^application\/x-www-form-urlencoded\b/i.test(call.request.headers["content-type"] ?? "");
  const form = await call.form(LARGEST_FORM);
  if (isForm) return form;
  throw new ApiFailure(415, "not_form", "Send this as application/x-www-form-urlencoded.");
}

function give(service: Service, call: Call, sent: URLSearchParams) {
  const form = new Map(sent);
  // A Map keeps the last of two values with one name, so a shorter Map shows a repetition:
  // "code=a&code=b" has two entries but a size of 1.
  if (form.size < [...sent].length) throw new Refusal("invalid_request", "Each parameter may come once.");
  // The client is settled before the grant type, so wrong credentials are told of first, whatever
  // else is wrong.
  const client = clientOf(service, call, form);
  const kind = form.get("grant_type");
  if (kind === "authorization_code") return tradeCode(service, client, form);
  if (kind === "refresh_token") return tradeRefreshToken(service, client, form);
  throw new Refusal("unsupported_grant_type", "Use authorization_code or refresh_token.");
}

interface Client {
  app: SignInAppRecord;
  /** It has shown its secret. Programs that run with their users have none that they could keep. */
  hasSecret: boolean;
}

function clientOf(service: Service, call: Call, form: Form): Client {
  // A Basic header replaces both form fields. Once there is one, client_id and client_secret in
  // the form aren't looked at.
  const [id = "", secret] = basicCredentials(call) ?? [form.get("client_id"), form.get("client_secret")];
  const app = signInAppTables(service).apps.get(id);
  // A wrong secret is refused here, but a missing one is let through as hasSecret false. Whether
  // that is enough is for tradeCode and tradeRefreshToken to decide.
  if (!app || (secret !== undefined && !matchesDigest(secret, app.secret))) {
    throw new Refusal("invalid_client", "The client id or secret is wrong, or the secret was replaced.");
  }
  return { app, hasSecret: secret !== undefined };
}

function basicCredentials({ request }: Call): [string, string] | null {
  const sealed = /^Basic (\S+)$/i.exec(request.headers.authorization ?? "")?.[1];
  if (sealed === undefined) return null;
  const text = Buffer.from(sealed, "base64").toString("utf8");
  // Both are written as in a form, so that neither can hold a colon.
  const [id, secret] = text.split(":").map((part) => new URLSearchParams(`part=${part}`).get("part") ?? "");
  // A missing secret becomes an empty text and not undefined, so that clientOf still compares it,
  // instead of taking the caller for a program without a secret.
  return [id ?? "", secret ?? ""];
}

function tradeCode(service: Service, { app, hasSecret }: Client, form: Form) {
  const { codes, signIns, grants } = signInAppTables(service);
  // Codes are kept under their digest, so the code as sent has to be digested before it can be
  // found.
  const known = codes.get(digest(form.get("code") ?? ""));
  const grant = known && grants.get(known.grantId);
  // A code falls with its grant, even within its minute. Codes of another app get the same answer
  // as unknown ones.
  if (!grant || known.appId !== app.id || known.expiresAt <= service.now()) {
    throw new Refusal("invalid_grant", "That code doesn't work any more. It works once, and for a minute.");
  }
  if (form.get("redirect_uri") !== known.redirectUri) {
    throw new Refusal("invalid_grant", "The redirect_uri isn't the one that the sign-in began with.");
  }
  // This and the secret come before the look at signInId, so that somebody who holds a used code,
  // but neither verifier nor secret, can't end the sign-in with it.
  checkVerifier(form.get("code_verifier"), known.challenge);
  if (known.challenge === null && !hasSecret) {
    throw new Refusal("invalid_client", "Send the client secret, or begin with a code_challenge.");
  }
  if (known.signInId !== null) {
    // Somebody else has got hold of it: nobody can say which of the two was meant.
    signIns.remove(known.signInId);
    throw new Refusal("invalid_grant", "That code was used already.");
  }
  return service.store.together(() => {
    const { userId } = grant;
    const signIn = {
      id: newId("asi"),
      grantId: grant.id,
      appId: app.id,
      userId,
      scopes: known.scopes,
      hasSecret,
    };
    // The code is marked and not removed: a second trade has to find the sign-in that it must end.
    codes.update(known.id, { signInId: signIn.id });
    return giveTokens(service, signIn, null);
  });
}

/**
 * Both or neither: a verifier without a challenge is refused as well. The challenge is compared as
 * a digest of the verifier, so matchesDigest has to keep to a form that apps can work out
 * themselves.
 */
function checkVerifier(verifier: string | undefined, challenge: string | null): void {
  if (challenge === null && verifier === undefined) return;
  if (challenge !== null && verifier !== undefined && matchesDigest(verifier, challenge)) return;
  throw new Refusal("invalid_grant", "The code_verifier doesn't fit the code_challenge.");
}

function tradeRefreshToken(service: Service, { app, hasSecret }: Client, form: Form) {
  const token = form.get("refresh_token") ?? "";
  const signIn = signInOf(service, token);
  const ended = new Refusal("invalid_grant", "That refresh_token doesn't work any more.");
  if (signIn?.appId !== app.id || signIn.refreshTokenExpiresAt <= service.now()) throw ended;
  // A sign-in that began with the secret needs it at every refresh. One that began without it goes
  // on without it.
  if (signIn.hasSecret && !hasSecret) throw new Refusal("invalid_client", "Send the client secret.");
  // Two tokens pass: the newest, and the one last traded, in case the answer to that trade was
  // lost. An app that trades R1 and never hears of R2 may send R1 again and gets R3. R2 then fits
  // neither field.
  if (![signIn.refreshToken, signIn.earlierRefreshToken].includes(digest(token))) {
    // It was traded before. As with a code, nobody can say which of the two has stolen it.
    signInAppTables(service).signIns.remove(signIn.id);
    throw ended;
  }
  return service.store.together(() => giveTokens(service, signIn, digest(token)));
}

type Begun = Pick<AppSignInRecord, "id" | "grantId" | "appId" | "userId" | "scopes" | "hasSecret">;

/**
 * Both trades end here. The app gets the tokens themselves and the table only their digests. A
 * refresh keeps the sign-in's id, so the new digests take the place of the old ones.
 */
function giveTokens(service: Service, signIn: Begun, earlierRefreshToken: string | null) {
  const { signIns, endingSignIns } = signInAppTables(service);
  const now = service.now();
  const [access_token, refresh_token] = [`${signIn.id}.${newToken()}`, `${signIn.id}.${newToken()}`];
  endingSignIns.removeAll({}, { before: { refreshTokenExpiresAt: now } });
  signIns.put({
    ...signIn,
    accessToken: digest(access_token),
    accessTokenExpiresAt: now + ACCESS_LIFETIME_MS,
    refreshToken: digest(refresh_token),
    refreshTokenExpiresAt: now + REFRESH_LIFETIME_MS,
    earlierRefreshToken,
  });
  const scope = signIn.scopes.join(" ");
  return { access_token, token_type: "Bearer", expires_in: ACCESS_LIFETIME_MS / 1000, refresh_token, scope };
}

/** Tokens begin with the id of their sign-in, so that finding it takes no search. */
function signInOf(service: Service, token: string): AppSignInRecord | undefined {
  // This holds only while ids contain no dot, as the first dot is where the id ends.
  return signInAppTables(service).signIns.get(token.slice(0, token.indexOf(".")));
}

/** The sign-in to which this access token belongs, for as long as it is good. */
export function usedSignIn(service: Service, token: string): AppSignInRecord | null {
  const signIn = signInOf(service, token);
  if (!signIn || !matchesDigest(token, signIn.accessToken)) return null;
  if (signIn.accessTokenExpiresAt <= service.now()) return null;
  // An access token in use shows that the app has received its newest tokens, so the refresh token
  // before them needn't work any longer. Until then it still does, for a repeated trade.
  if (signIn.earlierRefreshToken === null) return signIn;
  return signInAppTables(service).signIns.update(signIn.id, { earlierRefreshToken: null });
}
