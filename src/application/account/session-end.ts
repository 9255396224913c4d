import type { ApiError } from "../api/api";

/** Why an account's session is over: signed out or expired, or the whole account disabled. */
export type SessionEnd = "session_ended" | "account_disabled";

/** Reads the service's refusal of a refresh token. */
export function sessionEndOf({ code }: ApiError): SessionEnd {
  return code === "account_disabled" ? code : "session_ended";
}
