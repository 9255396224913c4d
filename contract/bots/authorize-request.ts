/** What an app asks for when it sends somebody to sign in with their account. */

/** The longest values, in the order in which they are looked at. */
export const AUTHORIZE_FIELD_LIMITS = {
  response_type: 10,
  client_id: 64,
  redirect_uri: 500,
  scope: 200,
  state: 500,
  code_challenge: 128,
  code_challenge_method: 10,
} as const;

/** By the name under which an app asks for it. */
export const SCOPE_TEXTS: ReadonlyMap<string, string> = new Map([
  ["identify", "See your username, display name and profile picture"],
  ["email", "See your email address"],
]);
