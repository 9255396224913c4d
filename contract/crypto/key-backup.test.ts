// @vitest-environment node
import { afterEach, expect, test, vi } from "vitest";
import { toBase64 } from "./bytes";
import { type KeyBackupBlob, KeyBackupPasswordError, openKeyBackup, sealKeyBackup } from "./key-backup";

/**
 * Seals and opens key backups end to end with real Web Crypto. One blob is fixed and the others
 * are freshly sealed from the same 32 seed bytes, 0 to 31, so all of them must carry the same
 * identity key. The refusals spread a single changed field over the fixed blob, which leaves that
 * field as the only cause of the failure.
 */
const SEED = Uint8Array.from({ length: 32 }, (_, index) => index);
/**
 * The umlaut and the trailing space matter: the password goes into the derivation as UTF-8 without
 * trimming, and a case below relies on the trimmed form failing.
 */
const PASSWORD = "Pässwort 1 ";
/** Made with other means than this code; backups like it are kept for years. */
const STORED: KeyBackupBlob = {
  version: 1,
  iterations: 1000,
  salt: "BwcHBwcHBwcHBwcHBwcHBw==",
  nonce: "CQkJCQkJCQkJCQkJ",
  ciphertext: "w2DCDvA6BbSHPX3T5PQ9X2fK2WKt6Gj0uovr6eXvolKCeXTB/LsuZXOKIebAzDd1",
  identityKey: "A6EHv/POEL4dcN0Y50vAmWfk1jCbpQ1fHdyGZBJVMbg=",
};

afterEach(() => vi.restoreAllMocks());

test("a stored backup opens with the password as it was typed", async () => {
  expect(await openKeyBackup(PASSWORD, "acc_1", STORED)).toEqual(SEED);
});

test("a new backup opens again, and no two are alike", async () => {
  const blob = await sealKeyBackup(PASSWORD, "acc_1", SEED);
  expect(blob).toMatchObject({ version: 1, iterations: 600_000, identityKey: STORED.identityKey });
  expect(await openKeyBackup(PASSWORD, "acc_1", blob)).toEqual(SEED);

  // Salt and nonce are drawn before the derivation, so 1000 rounds show the same as 600,000 in far
  // less time.
  const another = await sealKeyBackup(PASSWORD, "acc_1", SEED, 1000);
  expect(another.salt).not.toBe(blob.salt);
  expect(another.nonce).not.toBe(blob.nonce);
});

// Whatever fails while deriving or decrypting ends in the same error. The other identity is
// well-formed base64, yet it alters the additional data, so decryption fails before the identity
// keys are compared.
test.each<[name: string, password: string, account: string, change: Partial<KeyBackupBlob>]>([
  ["another password", PASSWORD.trim(), "acc_1", {}],
  ["another account", PASSWORD, "acc_2", {}],
  ["another identity", PASSWORD, "acc_1", { identityKey: toBase64(SEED) }],
  ["another number of rounds", PASSWORD, "acc_1", { iterations: 1001 }],
  ["no rounds", PASSWORD, "acc_1", { iterations: 0 }],
  ["a broken salt", PASSWORD, "acc_1", { salt: "***" }],
  ["a changed ciphertext", PASSWORD, "acc_1", { ciphertext: STORED.ciphertext.replace("w2", "w3") }],
])("%s doesn't open it", async (_name, password, account, change) => {
  await expect(openKeyBackup(password, account, { ...STORED, ...change })).rejects.toThrow(
    KeyBackupPasswordError,
  );
});

// The version is checked first, then the rounds, both ahead of any key work. 4,000,000,000 still
// fits the unsigned 32 bits that Web Crypto accepts, so only the limit of 10,000,000 stops it.
test("nothing is derived for a newer version or an absurd number of rounds", async () => {
  const derive = vi.spyOn(crypto.subtle, "deriveKey");
  await expect(openKeyBackup(PASSWORD, "acc_1", { ...STORED, version: 2 })).rejects.toThrow(
    "This key backup was made by a newer Vantro. Reload the page.",
  );
  await expect(openKeyBackup(PASSWORD, "acc_1", { ...STORED, iterations: 4_000_000_000 })).rejects.toThrow(
    "That password doesn't open the key backup.",
  );
  expect(derive).not.toHaveBeenCalled();
});

test("only a whole seed is sealed", async () => {
  await expect(sealKeyBackup(PASSWORD, "acc_1", SEED.slice(1))).rejects.toThrow(
    "an identity seed is 32 bytes",
  );
});
