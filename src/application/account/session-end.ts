/** Why an account's session is over, as the service's refusal of a refresh token tells it. */
import type { ApiError } from "../api/api";

/** "session_ended" stands for signed out and for expired alike. */
export type SessionEnd = "session_ended" | "account_disabled";

export function sessionEndOf({ code }: ApiError): SessionEnd {
  return code === "account_disabled" ? code : "session_ended";
}
