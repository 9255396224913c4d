/*
 * Passes failures of different kinds through `authErrorText` and compares the sentence a person
 * would read. Some errors speak for themselves, while others are replaced by a sentence chosen
 * from their status and code.
 */
import { expect, test } from "vitest";
import { KeyBackupVersionError } from "../../../contract/crypto/key-backup";
import { PairingError } from "../../../contract/crypto/pairing";
import { ApiError } from "../api/api";
import { ReadableError } from "../readable-error";
import { authErrorText } from "./auth-error-text";
import { DeviceSetupError, PasskeyError } from "./errors";

// The message "x" marks errors whose own text mustn't be shown. Both 404 rows differ in their
// code: "http" gets the sentence about the update, while "not_found" keeps the service's own. A
// wait of 90,000 ms reads as 2 minutes, and without a wait time it is "in a moment".
test.each([
  [new DeviceSetupError("No keys yet."), "No keys yet."],
  [new PairingError("That approval is damaged."), "That approval is damaged."],
  [new PasskeyError("No passkeys here."), "No passkeys here."],
  [new KeyBackupVersionError(), "This key backup was made by a newer Vantro. Reload the page."],
  [new ReadableError("OS secure storage is unavailable."), "OS secure storage is unavailable."],
  [new ApiError(0, "network", "x"), "Can't reach the Vantro server. Check your connection and try again."],
  [
    new ApiError(502, "server", "x", { isUnreachable: true }),
    "Can't reach the Vantro server. Check your connection and try again.",
  ],
  [
    new ApiError(429, "rate_limited", "x", { retryAfterMs: 90_000 }),
    "Too many attempts. Try again in 2 minutes.",
  ],
  [new ApiError(429, "http", "x"), "Too many attempts. Try again in a moment."],
  [new ApiError(404, "http", "x"), "This Vantro server doesn't have email accounts yet. It needs an update."],
  [new ApiError(404, "not_found", "There is no such account."), "There is no such account."],
  [new TypeError("x is not a function"), "Something went wrong. Try again."],
])("%o reads as its sentence", (error, text) => {
  expect(authErrorText(error)).toBe(text);
});
