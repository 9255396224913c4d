/** How accounts, people, devices and sessions are kept. Times are milliseconds since the epoch. */
import type { AuthenticatorTransportFuture } from "@simplewebauthn/server";
import type { KeyBackupBlob } from "../../contract/crypto/key-backup";

/** A sign-in with an e-mail address. It gets its user when its first device registers an identity. */
export interface AccountRecord {
  id: string;
  /** Trimmed and in lower case. */
  email: string;
  verified: boolean;
  name: string;
  /** None for accounts that sign in through a provider only. */
  password: string | null;
  createdAt: number;
  /** When it last got other keys in place of lost ones. */
  beganAfreshAt?: number;
  userId: string | null;
  selectedWorkspaceId: string | null;
  twoStep: TwoStepRecord | null;
  recoveryCodes: RecoveryCodesRecord | null;
  /** The identity seed as a device sealed it; the service can't open it. */
  keyBackup: { blob: KeyBackupBlob; updatedAt: number } | null;
  identities: ProviderIdentity[];
}

export interface TwoStepRecord {
  /** Sealed by the vault. */
  secret: string;
  /** None while the set-up waits for its first code. */
  enabledAt: number | null;
  /** The time step of the last accepted code: a code works once. */
  usedStep: number;
  /** Digests of the backup codes that are left. */
  backupCodes: string[];
}

export interface RecoveryCodesRecord {
  /** Digests of the codes that are left. */
  codes: string[];
  total: number;
  createdAt: number;
}

export type Provider = "google" | "apple" | "discord";

export interface ProviderIdentity {
  provider: Provider;
  /** The provider's own name for the person. */
  subject: string;
  email: string | null;
  connectedAt: number;
}

/** A person as others meet them. */
export interface UserRecord {
  id: string;
  username: string;
  displayName: string;
  avatarColor: number;
  identityKey: string;
  /** The account began afresh with these keys: what stands up to then in the order was said before, and stays closed. */
  keysSince?: number;
  createdAt: number;
  /** A program speaks as this user, and nobody signs in as them. */
  isBot?: true;
}

export interface DeviceRecord {
  id: string;
  userId: string;
  name: string;
  signingKey: string;
  encryptionKey: string;
  certificate: string;
  createdAt: number;
  lastSeenAt: number | null;
  revokedAt: number | null;
  /** It went with the account's earlier keys. */
  hasOldKeys?: true;
}

export interface SessionRecord {
  id: string;
  /** None for devices that signed in with their key alone. */
  accountId: string | null;
  deviceId: string | null;
  label: string | null;
  createdAt: number;
  lastUsedAt: number;
  /** Digests: the tokens themselves are only with the client. */
  accessToken: string;
  accessTokenExpiresAt: number;
  refreshToken: string | null;
  refreshTokenExpiresAt: number;
  /** What these tokens were traded for. It stays good until one of them is used: their answer may have been lost. */
  earlierRefreshToken: string | null;
}

export interface PasskeyRecord {
  id: string;
  accountId: string;
  /** The authenticator's own id, in base64url. */
  credentialId: string;
  publicKey: string;
  counter: number;
  transports: AuthenticatorTransportFuture[];
  name: string;
  createdAt: number;
  lastUsedAt: number | null;
  synced: boolean;
}
