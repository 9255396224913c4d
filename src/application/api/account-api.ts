/**
 * The service's sign-in and account endpoints. Each call is one request whose answer must have the expected form,
 * so that a negative answer can't pass for a success.
 */
import * as v from "valibot";
import {
  Account,
  AccountSessionInfo,
  EnrollResult,
  KeyBackupBlob,
  Passkey,
  SessionGrant,
  Workspace,
} from "../records/account";
import { anyObject, record } from "../records/reading";
import { ApiClient } from "./api";

/** Shows that whoever signs in holds the keys of one of the account's devices. */
export interface DeviceProof {
  deviceId: string;
  nonce: string;
  signature: string;
}

export interface EnrollRequest {
  /** Only an account's first device sends it: it makes the account's identity. */
  identityKey?: string;
  device: { name: string; signingKey: string; encryptionKey: string; certificate: string };
  nonce: string;
  signature: string;
}

const Ok = record({ ok: v.literal(true) });
const Challenge = record({ nonce: v.string() });
const Verified = record({ verified: v.literal(true) });
const Deleted = record({ deleted: v.literal(true), deletedAt: v.number() });
const RecoveryStart = record({ ticket: v.string(), email: v.string(), expiresAt: v.number() });
const RecoveryEnd = record({ email: v.string(), remainingCodes: v.number() });
const PasskeyChallenge = record({ challengeId: v.string(), options: anyObject });
const OwnAccount = record({
  account: Account,
  session: record({ id: v.string(), deviceId: v.nullable(v.string()), createdAt: v.number() }),
});
const RecoveryCodesStatus = record({
  remaining: v.number(),
  total: v.number(),
  createdAt: v.nullable(v.number()),
});
const RecoveryCodes = record({ codes: v.array(v.string()), createdAt: v.number() });
const KeyBackupStatus = record({ exists: v.boolean(), updatedAt: v.nullable(v.number()) });
const KeyUnlockStart = record({
  email: v.string(),
  expiresAt: v.number(),
  /** Absent means "email". */
  delivery: v.optional(v.picklist(["email", "fixed_code", "none"])),
});
const Passkeys = record({ available: v.boolean(), passkeys: v.array(Passkey) });
const SelectedWorkspace = record({ selectedWorkspaceId: v.nullable(v.string()) });
const Workspaces = record({ workspaces: v.array(Workspace), ...SelectedWorkspace.entries });

export class AccountApi {
  constructor(readonly api: ApiClient) {}

  /** For the calls that nobody has to be signed in for. */
  static anonymous(base: string): AccountApi {
    return new AccountApi(new ApiClient(base));
  }

  async challenge(): Promise<string> {
    return (await this.post("/v1/auth/challenge", Challenge, {}, false)).nonce;
  }

  register(name: string, email: string, password: string, inviteCode?: string) {
    const body = { name, email, password, inviteCode: inviteCode || undefined };
    return this.post("/v2/auth/register", anyObject, body, false);
  }

  verifyEmail(email: string, code: string, password: string) {
    return this.post("/v2/auth/email/verify", Verified, { email, code, password }, false);
  }

  resendVerification(email: string) {
    return this.post("/v2/auth/email/resend", anyObject, { email }, false);
  }

  login(
    email: string,
    password: string,
    deviceName: string,
    device?: DeviceProof,
    totpCode?: string,
  ): Promise<SessionGrant> {
    const body = { email, password, deviceName, device, totpCode: totpCode || undefined };
    return this.post("/v2/auth/login", SessionGrant, body, false);
  }

  refresh(refreshToken: string): Promise<SessionGrant> {
    return this.post("/v2/auth/refresh", SessionGrant, { refreshToken }, false);
  }

  forgotPassword(email: string) {
    return this.post("/v2/auth/password/forgot", anyObject, { email }, false);
  }

  resetPassword(email: string, code: string, newPassword: string) {
    return this.post("/v2/auth/password/reset", Ok, { email, code, newPassword }, false);
  }

  /** Moves an account whose address is lost to a new one; the code is one of its recovery codes. */
  recoverStart(email: string, code: string, newEmail: string) {
    return this.post("/v2/auth/recover/start", RecoveryStart, { email, code, newEmail }, false);
  }

  recoverComplete(ticket: string, code: string, newPassword: string) {
    return this.post("/v2/auth/recover/complete", RecoveryEnd, { ticket, code, newPassword }, false);
  }

  passkeyLoginOptions(rpId: string) {
    return this.post("/v2/auth/passkey/options", PasskeyChallenge, { rpId }, false);
  }

  passkeyLogin(challengeId: string, response: object, deviceName: string): Promise<SessionGrant> {
    return this.post("/v2/auth/passkey/login", SessionGrant, { challengeId, response, deviceName }, false);
  }

  logout(): Promise<void> {
    // Whoever signs out is often about to leave the page.
    return this.api.call("POST", "/v2/auth/logout", { body: {}, keepalive: true });
  }

  me() {
    return this.api.json("GET", "/v2/account", OwnAccount);
  }

  async rename(name: string): Promise<Account> {
    const answer = await this.api.json("PATCH", "/v2/account", record({ account: Account }), {
      body: { name },
    });
    return answer.account;
  }

  changePassword(currentPassword: string, newPassword: string) {
    return this.post("/v2/account/password", Ok, { currentPassword, newPassword });
  }

  deleteAccount(password: string, confirmEmail: string) {
    return this.api.json("DELETE", "/v2/account", Deleted, { body: { password, confirmEmail } });
  }

  recoveryCodesStatus() {
    return this.api.json("GET", "/v2/account/recovery-codes", RecoveryCodesStatus);
  }

  makeRecoveryCodes(password: string) {
    return this.post("/v2/account/recovery-codes", RecoveryCodes, { password });
  }

  revokeRecoveryCodes(password: string) {
    return this.post("/v2/account/recovery-codes/revoke", Ok, { password });
  }

  keyBackupStatus() {
    return this.api.json("GET", "/v2/account/key-backup", KeyBackupStatus);
  }

  saveKeyBackup(password: string, backup: KeyBackupBlob) {
    const body = { password, backup };
    return this.api.json("PUT", "/v2/account/key-backup", record({ updatedAt: v.number() }), { body });
  }

  removeKeyBackup() {
    return this.api.json("DELETE", "/v2/account/key-backup", Ok);
  }

  /** Asks for the code that releases the key backup. */
  startKeyUnlock() {
    return this.post("/v2/account/key-backup/unlock/start", KeyUnlockStart, {});
  }

  /** Some accounts need no code. */
  keyUnlock(code: string | null): Promise<KeyBackupBlob> {
    return this.post("/v2/account/key-backup/unlock", KeyBackupBlob, code === null ? {} : { code });
  }

  passkeys() {
    return this.api.json("GET", "/v2/account/passkeys", Passkeys);
  }

  passkeyCreateOptions(rpId: string) {
    return this.post("/v2/account/passkeys/options", PasskeyChallenge, { rpId });
  }

  async addPasskey(challengeId: string, response: object, name: string): Promise<Passkey> {
    const body = { challengeId, response, name };
    return (await this.post("/v2/account/passkeys", record({ passkey: Passkey }), body)).passkey;
  }

  removePasskey(id: string) {
    return this.api.json("DELETE", `/v2/account/passkeys/${encodeURIComponent(id)}`, Ok);
  }

  async sessions(): Promise<AccountSessionInfo[]> {
    const answer = record({ sessions: v.array(AccountSessionInfo) });
    return (await this.api.json("GET", "/v2/account/sessions", answer)).sessions;
  }

  endSession(id: string): Promise<void> {
    return this.api.call("DELETE", `/v2/account/sessions/${encodeURIComponent(id)}`);
  }

  selectWorkspace(id: string | null) {
    const body = { selectedWorkspaceId: id };
    return this.api.json("PUT", "/v2/account/preferences", SelectedWorkspace, { body });
  }

  workspaces() {
    return this.api.json("GET", "/v2/workspaces", Workspaces);
  }

  /** Makes this browser one of the account's devices. */
  enroll(request: EnrollRequest): Promise<EnrollResult> {
    return this.post("/v2/account/devices", EnrollResult, request);
  }

  private post<Schema extends v.GenericSchema>(path: string, schema: Schema, body: object, auth = true) {
    return this.api.json("POST", path, schema, { body, auth });
  }
}
