/** What a person reads when a step of signing in, or of anything else with the account, has failed. */
import { ApiError } from "../api/api";
import { formatWaitTime } from "../api/wait-time";
import { errorMessageOr } from "../readable-error";

/** The crypto modules know none of the app's error classes, and are too much for the first screen to know theirs. */
const READABLE_CRYPTO_ERRORS = ["KeyBackupVersionError", "PairingError"];

export function authErrorText(error: unknown): string {
  if (error instanceof Error && READABLE_CRYPTO_ERRORS.includes(error.name)) return error.message;
  return (error instanceof ApiError && refusalText(error)) || errorMessageOr(error, UNKNOWN);
}

const UNKNOWN = "Something went wrong. Try again.";

/** Null where the service's own sentence says it best. */
function refusalText({ isUnreachable, status, code, retryAfterMs }: ApiError): string | null {
  if (isUnreachable) return "Can't reach the Vantro server. Check your connection and try again.";
  if (status === 429) return `Too many attempts. Try again in ${formatWaitTime(retryAfterMs)}.`;
  if (status !== 404 || code !== "http") return null;
  return "This Vantro server doesn't have email accounts yet. It needs an update.";
}
