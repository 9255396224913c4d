/** Asking somebody whether an app may know who they are, and taking that back. */
import * as v from "valibot";
import { AUTHORIZE_FIELD_LIMITS, SCOPE_TEXTS } from "../../../contract/bots/authorize-request";
import { signedInUser } from "../../accounts/sessions";
import { ApiFailure } from "../../failure";
import type { Routes } from "../../router";
import { digest, newToken } from "../../secrets";
import type { Service } from "../../service";
import { type GrantRecord, removeGrant, type SignInAppRecord, signInAppTables } from "./app-records";

/**
 * Carries the consent step of an OAuth sign-in: it shows what an app asks for, takes the person's
 * answer, and lists or withdraws what they have allowed. `checkRequest` stands before both the
 * page and the decision, so the same rules hold for what is shown and what is granted. An approval
 * widens the one grant between app and person and stores a code that lives for a minute. Only the
 * code's digest is stored; the code itself leaves in the address that the handler returns for the
 * page to go to.
 */
const CODE_LIFETIME_MS = 60_000;

const words = (longest: number) => v.pipe(v.string(), v.maxLength(longest));
const limits = AUTHORIZE_FIELD_LIMITS;
/**
 * A SHA-256 digest has 32 bytes, which make 43 characters in base64url without padding, hence the
 * exact length of the challenge.
 */
const requestForm = v.object({
  client_id: words(limits.client_id),
  redirect_uri: words(limits.redirect_uri),
  response_type: v.optional(v.literal("code")),
  scope: v.optional(words(limits.scope), ""),
  state: v.optional(words(limits.state)),
  code_challenge: v.optional(v.pipe(v.string(), v.regex(/^[\w-]{43}$/))),
  code_challenge_method: v.optional(v.literal("S256", "This app has to send code_challenge_method=S256.")),
});
const decisionBody = v.object({ ...requestForm.entries, approve: v.boolean() });

export function consentRoutes(service: Service): Routes {
  const { grants, grantsOf, codes } = signInAppTables(service);
  return {
    "GET /v2/oauth/authorize/info": (call) => {
      const request = v.safeParse(requestForm, Object.fromEntries(call.url.searchParams));
      const { user } = signedInUser(service, call);
      // Thrown only after the session check, so somebody who isn't signed in hears about that
      // first, even when the link is broken.
      if (!request.success) throw unreadable();
      const { app, scopes, redirectUri } = checkRequest(service, request.output);
      // No grant counts as nothing allowed. With "identify" granted and "identify email" asked
      // for, `alreadyAuthorized` is false, because every scope has to be there.
      const allowed = grants.get(grantId(app, user.id))?.scopes ?? [];
      return {
        app: describeApp(service, app),
        scopes: scopes.map((id) => ({ id, description: SCOPE_TEXTS.get(id) ?? id })),
        redirectUri,
        alreadyAuthorized: scopes.every((scope) => allowed.includes(scope)),
      };
    },

    "POST /v2/oauth/authorize": async (call) => {
      const { approve, state, ...request } = await call.json(decisionBody);
      const { user } = signedInUser(service, call);
      // Checked anew, since this body needn't match what the page was shown. It has to come before
      // the refusal too, which otherwise could send somebody to an address the app never
      // registered.
      const { app, scopes, redirectUri, challenge } = checkRequest(service, request);
      if (!approve) return { redirect: withAnswer(redirectUri, { error: "access_denied", state }) };
      const code = newToken();
      const now = service.now();
      service.store.together(() => {
        // Every approval clears out the expired codes of all apps, so those that nobody traded
        // don't pile up.
        codes.removeWhere(({ expiresAt }) => expiresAt <= now);
        const grant = allow(service, app, user.id, scopes);
        // The code carries the scopes of this request, not the grant's, which may be wider from
        // earlier: an app allowed "identify email" that now asks for "identify" gets a code for
        // just that.
        codes.put({
          id: digest(code),
          grantId: grant.id,
          appId: app.id,
          scopes,
          redirectUri,
          challenge,
          expiresAt: now + CODE_LIFETIME_MS,
          signInId: null,
        });
      });
      return { redirect: withAnswer(redirectUri, { code, state }) };
    },

    "GET /v2/oauth/grants": (call) => {
      const { user } = signedInUser(service, call);
      return { grants: grantsOf.list({ userId: user.id }).flatMap((grant) => describeGrant(service, grant)) };
    },

    "DELETE /v2/oauth/grants/:app": (call) => {
      const { user } = signedInUser(service, call);
      // The id is built with the signed-in user's own, so nobody can withdraw another person's
      // grant. Codes and sign-ins under it go too.
      removeGrant(service, grantId({ id: call.param("app") }, user.id));
      return { ok: true };
    },
  };
}

/**
 * One grant for each app and person. It needs no more than the app's id, so a grant can be named
 * without loading the app.
 */
function grantId({ id }: Pick<SignInAppRecord, "id">, userId: string): string {
  return `${id}:${userId}`;
}

function unreadable(): ApiFailure {
  return new ApiFailure(
    400,
    "invalid_request",
    "The app's sign-in link has something in it that can't be read.",
  );
}

/**
 * Only what goes to an address that the app itself has named is sent anywhere: whoever puts another one into the link is
 * told nothing, and neither is that address.
 */
function checkRequest(service: Service, request: v.InferOutput<typeof requestForm>) {
  const { client_id, redirect_uri: redirectUri, code_challenge: challenge = null } = request;
  const app = signInAppTables(service).apps.get(client_id);
  if (!app)
    throw new ApiFailure(404, "unknown_app", "Vantro doesn't know this app. It may have been deleted.");
  // Compared as whole strings, with nothing normalised: a trailing slash or another port makes a
  // different address.
  if (!app.redirectUris.includes(redirectUri)) {
    const message = `This link would send you to an address that isn't one of ${app.name}'s.`;
    throw new ApiFailure(400, "invalid_redirect_uri", message);
  }
  // By the PKCE standard a challenge without a method means "plain", so it's refused instead of
  // being taken for S256.
  if (challenge !== null && !request.code_challenge_method) {
    throw new ApiFailure(400, "invalid_request", "This app has to send code_challenge_method=S256.");
  }
  // "email  identify email" becomes ["email", "identify"]: runs of spaces count as one and repeats
  // are dropped. An empty scope means "identify".
  const scopes = [...new Set((request.scope || "identify").split(/\s+/).filter(Boolean))];
  const unknown = scopes.find((scope) => !SCOPE_TEXTS.has(scope));
  if (unknown === undefined) return { app, scopes, redirectUri, challenge };
  throw new ApiFailure(400, "invalid_scope", `This app asks for "${unknown}", which Vantro doesn't have.`);
}

function allow(
  service: Service,
  app: SignInAppRecord,
  userId: string,
  scopes: readonly string[],
): GrantRecord {
  const { grants } = signInAppTables(service);
  const now = service.now();
  const id = grantId(app, userId);
  const known = grants.get(id) ?? { scopes: [], createdAt: now };
  // Scopes only add up here: "identify" from before and "email" now give both. The first consent's
  // `createdAt` is kept, and only `updatedAt` moves.
  return grants.put({
    id,
    appId: app.id,
    userId,
    scopes: [...new Set([...known.scopes, ...scopes])],
    createdAt: known.createdAt,
    updatedAt: now,
  });
}

function withAnswer(address: string, answer: Readonly<Record<string, string | undefined>>): string {
  // Absent values are left out, because URLSearchParams would write them as the word "undefined".
  const given = Object.entries(answer).flatMap(([name, value]) =>
    value === undefined ? [] : [[name, value]],
  );
  // Plain appending works because registered addresses have no #fragment, after which a query
  // would be lost.
  return `${address}${address.includes("?") ? "&" : "?"}${new URLSearchParams(given)}`;
}

function describeApp({ users }: Service, { id, name, ownerId }: SignInAppRecord) {
  return { id, name, ownerUsername: users.get(ownerId)?.username ?? null };
}

function describeGrant(service: Service, { appId, scopes, createdAt, updatedAt }: GrantRecord) {
  const app = signInAppTables(service).apps.get(appId);
  // The empty list makes a grant whose app is gone vanish in the caller's `flatMap`.
  return app ? [{ app: describeApp(service, app), scopes, createdAt, updatedAt }] : [];
}
