/** The ways back into an account whose password or address is lost. */
import * as v from "valibot";
import { anyObject, record } from "../../../contract/reading/record";
import { Done } from "./account-answers";
import type { ApiOwner } from "./api";

const RecoveryStart = record({ ticket: v.string(), email: v.string(), expiresAt: v.number() });
const RecoveryEnd = record({ email: v.string(), remainingCodes: v.number() });

export function forgotPassword({ api }: ApiOwner, email: string) {
  return api.json("POST", "/v2/auth/password/forgot", anyObject, { body: { email }, auth: false });
}

export function resetPassword({ api }: ApiOwner, email: string, code: string, newPassword: string) {
  const body = { email, code, newPassword };
  return api.json("POST", "/v2/auth/password/reset", Done, { body, auth: false });
}

/** Moves an account whose address is lost to a new one; the code is one of its recovery codes. */
export function recoverStart({ api }: ApiOwner, email: string, code: string, newEmail: string) {
  const body = { email, code, newEmail };
  return api.json("POST", "/v2/auth/recover/start", RecoveryStart, { body, auth: false });
}

export function recoverComplete({ api }: ApiOwner, ticket: string, code: string, newPassword: string) {
  const body = { ticket, code, newPassword };
  return api.json("POST", "/v2/auth/recover/complete", RecoveryEnd, { body, auth: false });
}
