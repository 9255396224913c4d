/**
 * The account's key backup at the service: made by the first device that knows the password, released to a new one
 * against a code.
 */
import { digitsOnly } from "../../../../contract/accounts/account-rules";
import type { Bytes } from "../../../../contract/crypto/bytes";
import {
  type KeyBackupBlob,
  KeyBackupPasswordError,
  openKeyBackup,
  sealKeyBackup,
} from "../../../../contract/crypto/key-backup";
import { keyBackupStatus, keyUnlock } from "../../api/account-key-backup-api";
import type { ApiOwner } from "../../api/api";
import { DeviceSetupError } from "../errors";

/** Null when there is one, which is never replaced, or the service can't be asked: a new device does without. */
export async function sealMissingBackup(
  session: ApiOwner,
  accountId: string,
  seed: Bytes,
  password: string,
): Promise<KeyBackupBlob | null> {
  try {
    return (await keyBackupStatus(session)).exists ? null : await sealKeyBackup(password, accountId, seed);
  } catch {
    return null;
  }
}

/** By the session that asked. A code releases the backup once, but the password may need a second try. */
const released = new WeakMap<ApiOwner, { code: string | null; backup: KeyBackupBlob }>();

/** Answers the account's identity seed, which the caller overwrites when done with it. */
export async function unlockKeyBackup(
  session: ApiOwner,
  accountId: string,
  code: string | null,
  password: string,
): Promise<Bytes> {
  const digits = code === null ? null : digitsOnly(code);
  const last = released.get(session);
  const backup = last?.code === digits ? last.backup : await keyUnlock(session, digits);
  released.set(session, { code: digits, backup });
  forgetKeyUnlockCode();
  return openKeyBackup(password, accountId, backup).catch((error) => {
    if (!(error instanceof KeyBackupPasswordError)) throw error;
    throw new DeviceSetupError(
      "That password doesn't open your key backup. Use your recovery key or your phone instead.",
    );
  });
}

const SENT_KEY = "vantro.keyUnlock.sent";
const KEY_UNLOCK_RESEND_WINDOW_MS = 2 * 60_000;

/** Keeps a set-up screen that is shown again from mailing a second code at once. Each session needs its own. */
export function rememberKeyUnlockCodeSent(sessionId: string): void {
  try {
    sessionStorage.setItem(SENT_KEY, JSON.stringify({ for: sessionId, at: Date.now() }));
  } catch {
    // Without storage the screen asks for another code, which does no harm.
  }
}

/** A code that was used is no longer one that somebody could still enter. */
function forgetKeyUnlockCode(): void {
  try {
    sessionStorage.removeItem(SENT_KEY);
  } catch {
    // Without storage nothing was remembered.
  }
}

export function keyUnlockCodeRecentlySent(sessionId: string): boolean {
  try {
    const sent = JSON.parse(sessionStorage.getItem(SENT_KEY) ?? "null");
    return sent.for === sessionId && Date.now() - sent.at < KEY_UNLOCK_RESEND_WINDOW_MS;
  } catch {
    return false;
  }
}
