// @vitest-environment node
import { afterEach, expect, test, vi } from "vitest";
import { AttachmentFormatError } from "./aes-gcm";
import { joinBytes, toBase64, utf8 } from "./bytes";
import { generateDeviceKeys, importEncryptionPublicKey, PKCS8_PREFIXES } from "./device-keys";
import { hpkeOpen, type MessageEnvelope, openEnvelope } from "./envelope";
import { type EnvelopeHeader, SIGNING_TEXTS, signText } from "./signed-texts";
import { fromHex, hpkeSeal, sealEnvelope } from "./testing/sealing";

const HEADER: EnvelopeHeader = {
  messageId: "msg_1",
  conversationId: "conv_1",
  senderUserId: "user_1",
  senderDeviceId: "device_1",
  sentAt: 1_700_000_000_000,
  cls: "message",
};
/**
 * The umlaut, the ß and the emoji take several bytes each in UTF-8, so a wrong text encoding would
 * show.
 */
const CONTENT = '{"type":"text","text":"Grüße 👋"}';
/**
 * Both key sets are made once and shared by the tests, which change envelopes but never these
 * keys.
 */
const sender = await generateDeviceKeys();
const recipient = await generateDeviceKeys();

/**
 * Seals for the device "here", which is also the default in `open`, so a plain round trip needs no
 * arguments.
 */
function seal(header = HEADER, content = utf8(CONTENT)): Promise<MessageEnvelope> {
  const { encryptionPublic } = recipient;
  return sealEnvelope(header, content, sender.signing.privateKey, { deviceId: "here", encryptionPublic });
}

function open(envelope: MessageEnvelope, deviceId = "here"): Promise<string> {
  return openEnvelope(envelope, sender.signingPublic, deviceId, recipient.encryption);
}

/** As a device that may send would sign it. */
async function signAgain(envelope: MessageEnvelope): Promise<MessageEnvelope> {
  // Only the signature is renewed. The ciphertext and the wrapped key stay bound to the old
  // header, so the layers below the signature have to notice the change.
  const header = SIGNING_TEXTS.header(envelope.header);
  const text = SIGNING_TEXTS.envelope(header, envelope.nonce, envelope.ciphertext);
  return { ...envelope, signature: await signText(sender.signing.privateKey, text) };
}

afterEach(() => vi.restoreAllMocks());

test("opens what the sending device sealed for this one", async () => {
  expect(await open(await seal())).toBe(CONTENT);
});

const HEADER_CHANGES: Partial<EnvelopeHeader>[] = [
  { messageId: "msg_2" },
  { conversationId: "conv_2" },
  { senderUserId: "user_2" },
  { senderDeviceId: "device_2" },
  { sentAt: 0 },
  { cls: "control" },
];

test.each(HEADER_CHANGES)(
  "a header changed to %o is noticed, even when it is signed again",
  async (change) => {
    const envelope = await seal();
    const changed = { ...envelope, header: { ...HEADER, ...change } };
    await expect(open(changed)).rejects.toThrow("signature verification failed");
    // The message ID is part of the binding of the wrapped key ("msg_1\nhere"), so changing it
    // already fails at the unwrap. The other fields get past that step and fail at the content,
    // which is decrypted with the whole header text.
    await expect(open(await signAgain(changed))).rejects.toThrow(
      change.messageId ? "key unwrap failed" : "content decryption failed",
    );
  },
);

// The signature covers header, nonce and ciphertext, but not `enc` and `wrappedKey`. A swap of
// those two therefore comes to light only when the key is unwrapped.
test.each([
  ["nonce", "signature verification failed"],
  ["ciphertext", "signature verification failed"],
  ["signature", "signature verification failed"],
  ["enc", "key unwrap failed"],
  ["wrappedKey", "key unwrap failed"],
] as const)("another message's %s is refused", async (field, message) => {
  const envelope = await seal();
  const other = await seal({ ...HEADER, messageId: "msg_2" });
  // The rejection is turned into a value to inspect. Had opening succeeded, this would be a string
  // and fail the class check below.
  const error = await open({ ...envelope, [field]: other[field] }).catch((reason: unknown) => reason);
  expect(error).toBeInstanceOf(AttachmentFormatError);
  expect(error).toHaveProperty("message", message);
});

test("the signature covers the texts as they were carried", async () => {
  const envelope = await seal(HEADER, utf8("1"));
  const ciphertext = envelope.ciphertext.replace(/=+$/, "");
  // Makes sure that there was padding to strip. Without it both envelopes would be equal and the
  // rejection below would prove nothing. The shortened text still stands for the same bytes, so
  // only a signature over the text itself can tell them apart.
  expect(ciphertext).not.toBe(envelope.ciphertext);
  await expect(open({ ...envelope, ciphertext })).rejects.toThrow("signature verification failed");
});

test("a key wrapped for another device is refused", async () => {
  // The key was bound to "here", so the binding built with "elsewhere" doesn't match, although the
  // key pair is the right one.
  await expect(open(await seal(), "elsewhere")).rejects.toThrow("key unwrap failed");
});

test("the content key is overwritten, also when the content is no text", async () => {
  // The spy lets calls through and records the argument arrays themselves, not copies. Zeros
  // written into the key after its import are therefore visible in the record.
  const imports = vi.spyOn(crypto.subtle, "importKey");
  // 0xff is never valid UTF-8, so the second content decrypts but can't be read as text. That
  // takes the path through `catch`, where the key must be wiped as well.
  for (const content of [utf8(CONTENT), Uint8Array.of(0xff)]) {
    const envelope = await seal(HEADER, content);
    // Drops the imports made while sealing, so that the last recorded call belongs to opening.
    imports.mockClear();
    const outcome = await open(envelope).catch((error: Error) => error.message);
    expect(outcome).toBe(content.length > 1 ? CONTENT : "content decryption failed");
    expect(imports.mock.lastCall?.[1]).toEqual(new Uint8Array(32));
  }
});

// RFC 9180, appendix A.1.
const KEYS = {
  ephemeral: "52c4a758a802cd8b936eceea314432798d5baf2d7e9235dc084ab1b9cfa2f736",
  ephemeralPublic: "37fda3567bdbd628e88668c3c8d7e97d1d1253b6d4ea6d44c150f741f1bf4431",
  recipient: "4612c550263fc8ad58375df3f557aac531d26850903e55a9f23f21d8534e8ac8",
  recipientPublic: "3948cfe0ad1ddb695d780e59077195da6c56506b027329794ab02bca80815c4d",
};

/**
 * The private key isn't extractable, as on a real device, so the public half has to be supplied
 * separately.
 */
async function importPair(secret: string, publicKey: string): Promise<CryptoKeyPair> {
  const encoded = joinBytes(PKCS8_PREFIXES.X25519, fromHex(secret));
  return {
    privateKey: await crypto.subtle.importKey("pkcs8", encoded, "X25519", false, ["deriveBits"]),
    publicKey: await importEncryptionPublicKey(fromHex(publicKey)),
  };
}

test("HPKE is the standard's, with AES-256-GCM", async () => {
  const ephemeral = await importPair(KEYS.ephemeral, KEYS.ephemeralPublic);
  const to = toBase64(fromHex(KEYS.recipientPublic));
  const info = "Ode on a Grecian Urn";
  const additionalData = utf8("Count-0");
  const text = utf8("Beauty is truth, truth beauty");

  // The standard prints this suite with the shorter cipher key only, so its example proves the sealer first.
  const printed = await hpkeSeal(to, info, additionalData, text, 1, ephemeral);
  // With the ephemeral pair fixed, sealing has one possible result and can be compared byte for
  // byte: 29 bytes of text and a 16-byte tag make 45.
  expect(printed).toEqual({
    enc: toBase64(fromHex(KEYS.ephemeralPublic)),
    ciphertext: toBase64(
      fromHex("f938558b5d72f1a23810b4be2ab4f84331acc02fc97babc53a52ae8218a355a96d8770ac83d07bea87e13c512a"),
    ),
  });

  const pair = await importPair(KEYS.recipient, KEYS.recipientPublic);
  // No ephemeral pair is passed this time, so `enc` has to be taken from the result. `hpkeOpen`
  // must then recover the text with the recipient's pair alone.
  const { enc, ciphertext } = await hpkeSeal(to, info, additionalData, text);
  expect(await hpkeOpen(pair, enc, utf8(info), additionalData, ciphertext)).toEqual(text);
});
