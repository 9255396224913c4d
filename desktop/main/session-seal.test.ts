/*
 * Checks that a session record survives sealing and opening, and that bad records, bad sealed text
 * and weak storage are refused. Electron's safeStorage is mocked, and the platform is faked where
 * the answer depends on it.
 */
import { safeStorage } from "electron";
import { beforeEach, expect, test, vi } from "vitest";
import { testHost } from "../testing/host";
import { handleSealRequest, handleUnsealRequest, sealText } from "./session-seal";
import { state } from "./state";

const tokens = {
  accessToken: "access",
  accessTokenExpiresAt: 1,
  refreshToken: "refresh",
  refreshTokenExpiresAt: 2,
  sessionId: "session",
};

beforeEach(() => {
  vi.resetAllMocks();
});

test("a sealed session opens to the same record", () => {
  const sealed = handleSealRequest(tokens);
  expect(sealed).not.toContain("refresh");
  expect(handleUnsealRequest(sealed)).toEqual(tokens);
});

// The helper sealText takes any text, which lets the second case reach the field check that
// follows decryption.
test("nothing but a token record is sealed or opened", () => {
  expect(() => handleSealRequest({ ...tokens, extra: 1 })).toThrow("Invalid session fields");
  expect(() => handleUnsealRequest(sealText('{"accessToken":"a"}'))).toThrow("Invalid session fields");
});

// Each value is refused before decryptString is called. The title uses the case's index, which
// keeps the 100,001-character string out of it.
test.each([undefined, "", "ab-_", "=", "a b", "a".repeat(100_001)])("not a sealed session (%#)", (sealed) => {
  expect(() => handleUnsealRequest(sealed)).toThrow("Invalid sealed session");
  expect(safeStorage.decryptString).not.toHaveBeenCalled();
});

test.each([
  ["unknown", true],
  ["gnome_libsecret", undefined],
] as const)("with the storage %s the page hears of a key in a file: %s", (backend, keyInFile) => {
  // Electron reports a storage backend only on Linux, so the platform is faked to match.
  const platform = vi.spyOn(process, "platform", "get").mockReturnValue("linux");
  vi.mocked(safeStorage.getSelectedStorageBackend).mockReturnValue(backend);
  expect(state(testHost()).keyInFile).toBe(keyInFile);
  platform.mockRestore();
});

test("a storage that would write plain text seals nothing", () => {
  vi.mocked(safeStorage.getSelectedStorageBackend).mockReturnValue("basic_text");
  const platform = vi.spyOn(process, "platform", "get").mockReturnValue("linux");
  const refusal = "OS secure storage is unavailable. Enable your system credential store and try again.";
  // The malformed record gets the storage message, so storage is checked before fields.
  expect(() => handleSealRequest("malformed")).toThrow(refusal);
  // An Error is compared by its whole message; a plain string would also match the longer refusal.
  expect(() => sealText("text")).toThrow(new Error("OS secure storage is unavailable."));
  // The backend still says "basic_text", yet sealing works, because it counts only on Linux.
  platform.mockReturnValue("darwin");
  expect(handleSealRequest(tokens)).toBeTruthy();
  vi.mocked(safeStorage.isEncryptionAvailable).mockReturnValue(false);
  expect(() => handleSealRequest(tokens)).toThrow(refusal);
  platform.mockRestore();
});
