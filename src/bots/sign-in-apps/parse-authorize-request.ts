/** Reads the address by which an app sends somebody to sign in. */
import { AUTHORIZE_FIELD_LIMITS } from "../../../contract/bots/authorize-request";

type Field = keyof typeof AUTHORIZE_FIELD_LIMITS;

export type AuthorizeRequest = { client_id: string; redirect_uri: string } & Partial<Record<Field, string>>;

/**
 * Copied only where the link gave them a value. response_type is missing here because it is
 * checked on its own.
 */
const OPTIONAL = ["scope", "state", "code_challenge", "code_challenge_method"] as const;

/**
 * The checks go from length to missing details to the kind of sign-in, and the first that fails is
 * the one reported.
 */
export function parseAuthorizeRequest(query: string): { request: AuthorizeRequest } | { problem: string } {
  const given = new URLSearchParams(query);
  // A field that is absent reads the same as an empty one, and of a repeated field the first
  // counts.
  const sent = (field: Field) => given.get(field) ?? "";
  const fields = Object.entries(AUTHORIZE_FIELD_LIMITS) as [Field, number][];
  const long = fields.find(([field, limit]) => sent(field).length > limit);
  if (long) return { problem: `The app sent a ${long[0]} that's too long.` };
  const client_id = sent("client_id").trim();
  const redirect_uri = sent("redirect_uri").trim();
  if (!client_id || !redirect_uri) {
    return { problem: "This sign-in link is missing the app's details (client_id and redirect_uri)." };
  }
  // No response_type passes as if it were "code", but is then left out of the request.
  const kind = sent("response_type");
  if (kind !== "" && kind !== "code") {
    return { problem: "This app asked for a kind of sign-in Vantro doesn't offer." };
  }
  // These go on untrimmed, so the app's state isn't altered.
  const more = OPTIONAL.flatMap((field) => (sent(field) ? [[field, sent(field)]] : []));
  return {
    request: {
      client_id,
      redirect_uri,
      ...(kind === "code" && { response_type: kind }),
      ...Object.fromEntries(more),
    },
  };
}
