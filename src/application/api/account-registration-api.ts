/** Making an account and confirming its address. */
import * as v from "valibot";
import { anyObject, record } from "../../../contract/reading/record";
import type { ApiOwner } from "./api";

/**
 * With false in its place the answer fails to decode, so verifyEmail resolves only for a confirmed
 * address.
 */
const Verified = record({ verified: v.literal(true) });

export function register(
  { api }: ApiOwner,
  name: string,
  email: string,
  password: string,
  inviteCode?: string,
) {
  // An empty field counts as no invite code: "" becomes undefined, and JSON leaves the member out.
  const body = { name, email, password, inviteCode: inviteCode || undefined };
  return api.json("POST", "/v2/auth/register", anyObject, { body, auth: false });
}

export function verifyEmail({ api }: ApiOwner, email: string, code: string, password: string) {
  const body = { email, code, password };
  // There is no session yet, so no token is sent, and a 401 goes straight to the caller.
  return api.json("POST", "/v2/auth/email/verify", Verified, { body, auth: false });
}

export function resendVerification({ api }: ApiOwner, email: string) {
  return api.json("POST", "/v2/auth/email/resend", anyObject, { body: { email }, auth: false });
}
