// @vitest-environment node
import { expect, test } from "vitest";
import { aesGcmDecrypt, aesGcmEncrypt } from "./aes-gcm";
import { utf8 } from "./bytes";
import { HISTORY_KEY_SALT, REMINDERS_KEY_SALT } from "./labels";
import { deriveHistoryKeys, deriveRemindersKey } from "./seed-keys";
import { fromHex, hkdfExpand, hkdfExtract } from "./testing/sealing";

/**
 * Compares the derived keys with a separate HKDF from the testing helpers, which is itself first
 * held against a published vector. The derived keys can't be exported, so they are compared by
 * what they do: one side encrypts and the other decrypts, or both sign the same text.
 */
const SEED = Uint8Array.from({ length: 32 }, (_, index) => index);

test("the keys are what HKDF gives for the seed, the label and the purpose", async () => {
  // RFC 5869, appendix A.1, proves the derivation that the keys are compared with.
  const extracted = await hkdfExtract(fromHex("000102030405060708090a0b0c"), fromHex("0b".repeat(22)));
  // The published output is longer, but a shorter HKDF output is its beginning, so the first 32
  // bytes are enough.
  expect(await hkdfExpand(extracted, fromHex("f0f1f2f3f4f5f6f7f8f9"), 32)).toEqual(
    fromHex("3cb25f25faacd57a90434f64d0362f2a2d2d0a90cf1a5a4c5db02d56ecc4c5bf"),
  );
  const derive = async (salt: string, info: string) =>
    hkdfExpand(await hkdfExtract(utf8(salt), SEED), utf8(info), 32);

  const history = await deriveHistoryKeys(SEED, "user_1");
  const reminders = await deriveRemindersKey(SEED, "user_1");
  const iv = new Uint8Array(12);
  const text = utf8("kept");
  for (const [key, expected] of [
    [history.enc, await derive(HISTORY_KEY_SALT, "enc|user_1")],
    [reminders.key, await derive(REMINDERS_KEY_SALT, "enc|user_1")],
  ] as const) {
    expect(await aesGcmDecrypt(expected, iv, await aesGcmEncrypt(key, iv, text))).toEqual(text);
    expect(key.extractable).toBe(false);
  }

  const hmac = { name: "HMAC", hash: "SHA-256" };
  // These 32 bytes match the 256 bits that the code asks for. Without that length Web Crypto would
  // derive a 512-bit key for HMAC with SHA-256, and the tags would differ.
  const rawTag = await derive(HISTORY_KEY_SALT, "tag|user_1");
  const tag = await crypto.subtle.importKey("raw", rawTag, hmac, false, ["sign"]);
  expect(await crypto.subtle.sign("HMAC", history.tag, text)).toEqual(
    await crypto.subtle.sign("HMAC", tag, text),
  );
  expect(history.tag.extractable).toBe(false);
});
