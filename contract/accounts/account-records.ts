/** The account and its sessions, as the sign-in and account endpoints answer them. */
import * as v from "valibot";
import { record } from "../reading/record";

export const AccountIdentity = record({ userId: v.string(), username: v.string(), identityKey: v.string() });
export type AccountIdentity = v.InferOutput<typeof AccountIdentity>;

export const Account = record({
  id: v.string(),
  email: v.string(),
  /** The account began afresh, and can't get another address before. */
  emailStaysUntil: v.nullish(v.number()),
  name: v.string(),
  createdAt: v.number(),
  legacyLinkedAt: v.nullable(v.number()),
  selectedWorkspaceId: v.nullable(v.string()),
  /** Null until the account's encryption keys exist. */
  identity: v.nullable(AccountIdentity),
});
export type Account = v.InferOutput<typeof Account>;

/** What every successful sign-in and refresh answers. Times are milliseconds since the epoch. */
export const SessionGrant = record({
  accessToken: v.string(),
  accessTokenExpiresAt: v.number(),
  refreshToken: v.string(),
  refreshTokenExpiresAt: v.number(),
  session: record({ id: v.string(), deviceId: v.nullable(v.string()), createdAt: v.number() }),
  account: Account,
});
export type SessionGrant = v.InferOutput<typeof SessionGrant>;

export const AccountSessionInfo = record({
  id: v.string(),
  label: v.nullable(v.string()),
  deviceId: v.nullable(v.string()),
  createdAt: v.number(),
  lastUsedAt: v.nullable(v.number()),
  /** The session that asked. */
  current: v.boolean(),
});
export type AccountSessionInfo = v.InferOutput<typeof AccountSessionInfo>;

export const EnrollResult = record({
  userId: v.string(),
  deviceId: v.string(),
  username: v.string(),
  result: v.picklist(["identity", "device", "existing"]),
});
export type EnrollResult = v.InferOutput<typeof EnrollResult>;

export const Workspace = record({
  id: v.string(),
  kind: v.picklist(["personal", "organization"]),
  name: v.string(),
  role: v.nullish(v.string()),
  slug: v.nullish(v.string()),
});
export type Workspace = v.InferOutput<typeof Workspace>;

/** The identity seed, sealed with a key made from the account's password. Byte values are base64. */
export const KeyBackupBlob = record({
  version: v.number(),
  iterations: v.number(),
  salt: v.string(),
  nonce: v.string(),
  ciphertext: v.string(),
  identityKey: v.string(),
});
export type KeyBackupBlob = v.InferOutput<typeof KeyBackupBlob>;

export const Passkey = record({
  id: v.string(),
  name: v.string(),
  createdAt: v.number(),
  lastUsedAt: v.nullable(v.number()),
  synced: v.boolean(),
});
export type Passkey = v.InferOutput<typeof Passkey>;
