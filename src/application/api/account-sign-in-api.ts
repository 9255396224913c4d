/** Signing in, staying signed in and signing out. */
import * as v from "valibot";
import { SessionGrant } from "../../../contract/accounts/account-records";
import { record } from "../../../contract/reading/record";
import { PasskeyChallenge } from "./account-answers";
import type { ApiOwner } from "./api";

/** Shows that whoever signs in holds the keys of one of the account's devices. */
export interface DeviceProof {
  deviceId: string;
  nonce: string;
  signature: string;
}

const Challenge = record({ nonce: v.string() });

/** A nonce for a device to sign, good for one request. */
export async function challenge({ api }: ApiOwner): Promise<string> {
  return (await api.json("POST", "/v1/auth/challenge", Challenge, { body: {}, auth: false })).nonce;
}

export function login(
  { api }: ApiOwner,
  email: string,
  password: string,
  deviceName: string,
  device?: DeviceProof,
  totpCode?: string,
): Promise<SessionGrant> {
  const body = { email, password, deviceName, device, totpCode: totpCode || undefined };
  return api.json("POST", "/v2/auth/login", SessionGrant, { body, auth: false });
}

export function passkeyLoginOptions({ api }: ApiOwner, rpId: string) {
  return api.json("POST", "/v2/auth/passkey/options", PasskeyChallenge, { body: { rpId }, auth: false });
}

export function passkeyLogin(
  { api }: ApiOwner,
  challengeId: string,
  response: object,
  deviceName: string,
): Promise<SessionGrant> {
  const body = { challengeId, response, deviceName };
  return api.json("POST", "/v2/auth/passkey/login", SessionGrant, { body, auth: false });
}

export function refresh({ api }: ApiOwner, refreshToken: string): Promise<SessionGrant> {
  return api.json("POST", "/v2/auth/refresh", SessionGrant, { body: { refreshToken }, auth: false });
}

export function logout({ api }: ApiOwner): Promise<void> {
  // Whoever signs out is often about to leave the page.
  return api.call("POST", "/v2/auth/logout", { body: {}, keepalive: true });
}
