/** Keeps secrets readable only for this user on this computer, through the system's own secure storage. */
import { safeStorage } from "electron";
import type { SessionTokens } from "../shared/bridge";
import { validateTokens } from "../shared/policy";

const SEALED_SESSION = /^[A-Za-z0-9+/]+=*$/;
const SEALED_SESSION_LIMIT = 100_000;

/** Settles when it is there, or isn't to be had. Until then the system may be asking the user for a password. */
export async function secureStorage(): Promise<void> {
  await safeStorage.isAsyncEncryptionAvailable().catch(() => false);
}

export function sealText(text: string): string {
  if (!canSeal()) throw new Error("OS secure storage is unavailable.");
  return safeStorage.encryptString(text).toString("base64");
}

export function openText(sealed: string): string {
  return safeStorage.decryptString(Buffer.from(sealed, "base64"));
}

export function handleSealRequest(tokens: unknown): string {
  if (!canSeal()) {
    throw new Error("OS secure storage is unavailable. Enable your system credential store and try again.");
  }
  return sealText(JSON.stringify(validateTokens(tokens)));
}

export function handleUnsealRequest(sealed: unknown): SessionTokens {
  const valid =
    typeof sealed === "string" && sealed.length <= SEALED_SESSION_LIMIT && SEALED_SESSION.test(sealed);
  if (!valid) throw new Error("Invalid sealed session");
  return validateTokens(JSON.parse(openText(sealed)));
}

/** Without a keyring the key may lie in a file beside what it seals; only then the storage has no name for its place. */
export function isKeyInFile(): boolean {
  return process.platform === "linux" && safeStorage.getSelectedStorageBackend() === "unknown";
}

/** On Linux without a keyring the storage still "encrypts", but with a key that everybody knows. */
function canSeal(): boolean {
  if (!safeStorage.isEncryptionAvailable()) return false;
  return process.platform !== "linux" || safeStorage.getSelectedStorageBackend() !== "basic_text";
}
