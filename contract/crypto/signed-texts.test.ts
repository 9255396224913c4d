// @vitest-environment node
import { expect, test } from "vitest";
import { toBase64 } from "./bytes";
import { identityPublicKeyFromSeed, importIdentitySigningKey } from "./device-keys";
import { SIGNING_TEXTS, seedMatchesIdentity, signText, verifySignedText } from "./signed-texts";
import { fromHex } from "./testing/sealing";

// RFC 8032, section 7.1.
const FIRST = {
  seed: fromHex("9d61b19deffd5a60ba844af492ec2cc44449c5697b326919703bac031cae7f60"),
  publicKey: "d75a980182b10ab7d54bfed3c964073a0ee172f3daa62325af021a68f707511a",
  text: "",
  signature:
    "e5564300c360ac729086e2cc806e828a84877f1eb8e5d974d873e065224901555fb8821590a33bacc61e39701cf9b46bd25bf5f0595bbe24655141438e7a100b",
};
const SECOND = {
  seed: fromHex("4ccd089b28ff96da9db6c346ec114e0f5b8a319f35aba624da8cf6ed4fb8a6fb"),
  publicKey: "3d4017c3e843895a92b70aa74d1b7ebc9c982ccf2ec4968cc0cd55f12af4660c",
  text: "r",
  signature:
    "92a009a9f0d4cab8720e820b5f642540a2b27b5416503f8fb3762223ebdb69da085ac1e43e15996e458f3613d0f11d8c387b2eaeb4302aeeb00d291612bb0c00",
};

// Ed25519 signatures are deterministic, so the exact bytes can be compared and not just whether
// they verify. The vectors are in hex and turned into base64, the form in which these functions
// take and return keys and signatures.
test.each([FIRST, SECOND])("signs '$text' as the standard does", async (vector) => {
  const publicKey = toBase64(fromHex(vector.publicKey));
  const signature = toBase64(fromHex(vector.signature));
  expect(await identityPublicKeyFromSeed(vector.seed)).toBe(publicKey);
  expect(await signText(await importIdentitySigningKey(vector.seed), vector.text)).toBe(signature);
  expect(await verifySignedText(publicKey, vector.text, signature)).toBe(true);
});

// The labels are spelled out here instead of imported, so a changed label fails as surely as a
// changed order or separator.
test("signed texts have the layout that every peer signs", () => {
  expect(SIGNING_TEXTS.deviceCert("ID+/=", "SIGN=", "ENC=")).toBe(
    "vantro-device-cert-v1\nID+/=\nSIGN=\nENC=",
  );
  expect(SIGNING_TEXTS.authProof("add-device", "n0", "SIGN=")).toBe(
    "vantro-auth-proof-v1\nadd-device\nn0\nSIGN=",
  );
  const header = SIGNING_TEXTS.header({
    messageId: "m",
    conversationId: "c",
    senderUserId: "u",
    senderDeviceId: "d",
    sentAt: 0,
    cls: "control",
  });
  expect(header).toBe("Vantro envelope v1\nm\nc\nu\nd\n0\ncontrol");
  // The header text is carried over whole, and the nonce and ciphertext follow as two more lines.
  expect(SIGNING_TEXTS.envelope(header, "N=", "C=")).toBe(`${header}\nN=\nC=`);
});

test("a certificate or a proof holds only for the very text and key", async () => {
  const identity = await identityPublicKeyFromSeed(FIRST.seed);
  const other = await identityPublicKeyFromSeed(SECOND.seed);
  const key = await importIdentitySigningKey(FIRST.seed);
  // Within each group of four, the later texts differ from the first in a single field, so each
  // field is shown to count.
  const texts = [
    SIGNING_TEXTS.deviceCert(identity, "SIGN=", "ENC="),
    SIGNING_TEXTS.deviceCert(other, "SIGN=", "ENC="),
    SIGNING_TEXTS.deviceCert(identity, "OTHER=", "ENC="),
    SIGNING_TEXTS.deviceCert(identity, "SIGN=", "OTHER="),
    SIGNING_TEXTS.authProof("login", "nonce", "SIGN="),
    SIGNING_TEXTS.authProof("register", "nonce", "SIGN="),
    SIGNING_TEXTS.authProof("login", "another", "SIGN="),
    SIGNING_TEXTS.authProof("login", "nonce", "OTHER="),
  ];
  for (const signed of texts) {
    const signature = await signText(key, signed);
    // Each of the 8 signatures is tried on all 8 texts: of 64 checks, only the 8 on the signed
    // text itself may hold.
    for (const text of texts) {
      expect(await verifySignedText(identity, text, signature)).toBe(text === signed);
    }
    // The text and signature are right here, so the key alone makes it fail.
    expect(await verifySignedText(other, signed, signature)).toBe(false);
  }
});

test("keys and signatures of another length, or no base64 at all, are simply not trusted", async () => {
  const identity = await identityPublicKeyFromSeed(FIRST.seed);
  const signature = await signText(await importIdentitySigningKey(FIRST.seed), "text");
  // 31 and 33 lie on either side of a key's 32 bytes, 63 and 65 on either side of a signature's
  // 64. Each value is tried in both places, with the other argument genuine, and must give false
  // instead of an exception.
  const garbled = ["", "***", ...[31, 33, 63, 65].map((length) => toBase64(new Uint8Array(length)))];
  for (const value of garbled) {
    expect(await verifySignedText(value, "text", signature)).toBe(false);
    expect(await verifySignedText(identity, "text", value)).toBe(false);
  }
});

// The seed signs a fixed text and the identity key verifies it, so a mismatch is a plain false.
test("a seed is matched with its identity key only", async () => {
  expect(await seedMatchesIdentity(FIRST.seed, toBase64(fromHex(FIRST.publicKey)))).toBe(true);
  expect(await seedMatchesIdentity(FIRST.seed, toBase64(fromHex(SECOND.publicKey)))).toBe(false);
  // A seed of the wrong length rejects instead, because the key import comes before the identity
  // key is looked at. Callers that want a refusal of their own must check the length first, as the
  // opening of a pairing approval does.
  for (const length of [31, 33]) {
    await expect(seedMatchesIdentity(new Uint8Array(length), "")).rejects.toThrow(
      "Ed25519 seed must be 32 bytes",
    );
  }
});
