/** What a person reads when a step of signing in, or of anything else with the account, has failed. */
import { KeyBackupVersionError } from "../../crypto/key-backup";
import { PairingError } from "../../crypto/pairing";
import { formatWaitTime } from "../api/account-rules";
import { ApiError } from "../api/api";
import { DeviceSetupError, PasskeyError } from "./errors";

export function authErrorText(error: unknown): string {
  if (
    error instanceof DeviceSetupError ||
    error instanceof KeyBackupVersionError ||
    error instanceof PairingError ||
    error instanceof PasskeyError
  ) {
    return error.message;
  }
  if (!(error instanceof ApiError)) return "Something went wrong. Try again.";
  if (error.isUnreachable) {
    return "Can't reach the Vantro server. Check your connection and try again.";
  }
  if (error.status === 429) return `Too many attempts. Try again in ${formatWaitTime(error.retryAfterMs)}.`;
  if (error.status === 404 && error.code === "http") {
    return "This Vantro server doesn't have email accounts yet. It needs an update.";
  }
  return error.message;
}

/** For steps that store something on this computer: their failures say in their own words what helps. */
export function storingErrorText(error: unknown): string {
  const isLocal = error instanceof Error && !(error instanceof ApiError) && error.message !== "";
  return isLocal ? error.message : authErrorText(error);
}
