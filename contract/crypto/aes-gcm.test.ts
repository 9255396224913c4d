// @vitest-environment node
import { expect, test } from "vitest";
import { AttachmentFormatError, aesGcmDecrypt, aesGcmEncrypt } from "./aes-gcm";
import { utf8 } from "./bytes";

const RAW = new Uint8Array(32).fill(5);
/**
 * Fixed so that the test is repeatable. Under a real key, GCM needs a new one for each message.
 */
const IV = new Uint8Array(12);
const DATA = utf8("data");

test("raw keys and key objects serve alike, and the additional data counts", async () => {
  const key = await crypto.subtle.importKey("raw", RAW, "AES-GCM", false, ["encrypt", "decrypt"]);
  for (const additionalData of [undefined, utf8("bound")]) {
    const sealed = await aesGcmEncrypt(RAW, IV, DATA, additionalData);
    // GCM keeps the length of its input and appends a tag of 16 bytes: 4 bytes become 20.
    expect(sealed).toHaveLength(DATA.length + 16);
    expect(await aesGcmDecrypt(key, IV, sealed, additionalData)).toEqual(DATA);
    await expect(aesGcmDecrypt(key, IV, sealed, utf8("other"))).rejects.toThrow();
  }
});

test("a shorter cipher is never chosen by a shorter key", async () => {
  const refusal = new AttachmentFormatError("AES-256 key must be 32 bytes");
  // 16 bytes remain, which Web Crypto by itself would accept as an AES-128 key.
  await expect(aesGcmEncrypt(RAW.slice(16), IV, DATA)).rejects.toThrow(refusal);
  await expect(aesGcmDecrypt(RAW.slice(16), IV, DATA)).rejects.toThrow(refusal);
});
