/**
 * The other side of what this client only opens: seals as a sending device or an approving phone does. HPKE is
 * written out here from its standard (RFC 9180), so that a wrong choice of its parts can't go unnoticed.
 */
import { aesGcmEncrypt } from "../aes-gcm";
import { type Bytes, fromBase64, joinBytes, toBase64, utf8 } from "../bytes";
import { exportRawPublicKey, generateX25519Pair, importEncryptionPublicKey } from "../device-keys";
import type { MessageEnvelope } from "../envelope";
import { ENVELOPE_KEY_INFO } from "../labels";
import { type EnvelopeHeader, SIGNING_TEXTS, signText } from "../signed-texts";

/**
 * Reads two digits at a time, so "0aff" gives the bytes 10 and 255. An empty string has no match
 * and gives an empty array.
 */
export function fromHex(hex: string): Bytes {
  return Uint8Array.from(hex.match(/../g) ?? [], (byte) => Number.parseInt(byte, 16));
}

/** A message for one device. */
export async function sealEnvelope(
  header: EnvelopeHeader,
  content: Bytes,
  signingKey: CryptoKey,
  recipient: { deviceId: string; encryptionPublic: string },
): Promise<MessageEnvelope> {
  // The same header text is used twice, as additional data of the encryption and inside the signed
  // text, so a header changed later fits neither.
  const headerText = SIGNING_TEXTS.header(header);
  const contentKey = crypto.getRandomValues(new Uint8Array(32));
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const nonce = toBase64(iv);
  const ciphertext = toBase64(await aesGcmEncrypt(contentKey, iv, content, utf8(headerText)));
  // This ties the wrapped key to one message and one device: whoever opens it must supply the same
  // two ids, or decryption fails.
  const binding = utf8(`${header.messageId}\n${recipient.deviceId}`);
  const wrapped = await hpkeSeal(recipient.encryptionPublic, ENVELOPE_KEY_INFO, binding, contentKey);
  // The signature covers the header, the nonce and the ciphertext in base64, but neither `enc` nor
  // `wrappedKey`, which belong to the one recipient.
  const signature = await signText(signingKey, SIGNING_TEXTS.envelope(headerText, nonce, ciphertext));
  return { header, nonce, ciphertext, signature, enc: wrapped.enc, wrappedKey: wrapped.ciphertext };
}

const KEM_SUITE = Uint8Array.of(...utf8("KEM"), 0, 0x20);
const AES_KEY_BYTES = { 1: 16, 2: 32 };

/** Takes and answers base64. The cipher 1 is AES-128-GCM, 2 AES-256-GCM. */
export async function hpkeSeal(
  recipientPublic: string,
  info: string,
  additionalData: Bytes,
  data: Bytes,
  cipher: keyof typeof AES_KEY_BYTES = 2,
  ephemeral?: CryptoKeyPair,
): Promise<{ enc: string; ciphertext: string }> {
  const recipient = fromBase64(recipientPublic);
  // A caller that passes its own pair gets the same output for the same input; otherwise a new
  // pair per call gives a new key and nonce.
  const { privateKey, publicKey } = ephemeral ?? (await generateX25519Pair());
  const enc = await exportRawPublicKey(publicKey);
  const agreement = { name: "X25519", public: await importEncryptionPublicKey(recipient) };
  const dh = new Uint8Array(await crypto.subtle.deriveBits(agreement, privateKey, 256));

  const agreed = await labeledExtract(KEM_SUITE, new Uint8Array(), "eae_prk", dh);
  const shared = await labeledExpand(KEM_SUITE, agreed, "shared_secret", joinBytes(enc, recipient), 32);

  // Ten bytes: the four letters, then the KEM, the KDF and the cipher as two-byte numbers, high
  // byte first.
  const suite = Uint8Array.of(...utf8("HPKE"), 0, 0x20, 0, 1, 0, cipher);
  // The context is 65 bytes: a zero for the mode without a pre-shared key, then two hashes of 32
  // bytes.
  const context = joinBytes(
    new Uint8Array(1),
    await labeledExtract(suite, new Uint8Array(), "psk_id_hash", new Uint8Array()),
    await labeledExtract(suite, new Uint8Array(), "info_hash", utf8(info)),
  );
  // Here the shared secret takes the place of the salt, and the secret itself is empty; swapping
  // the two would give another key.
  const secret = await labeledExtract(suite, shared, "secret", new Uint8Array());
  const rawKey = await labeledExpand(suite, secret, "key", context, AES_KEY_BYTES[cipher]);
  // The base nonce serves as it is, because each derived key seals a single message, the one with
  // sequence number 0.
  const iv = await labeledExpand(suite, secret, "base_nonce", context, 12);
  const key = await crypto.subtle.importKey("raw", rawKey, "AES-GCM", false, ["encrypt"]);
  return { enc: toBase64(enc), ciphertext: toBase64(await aesGcmEncrypt(key, iv, data, additionalData)) };
}

function labeledExtract(suite: Bytes, salt: Bytes, label: string, secret: Bytes): Promise<Bytes> {
  return hkdfExtract(salt, joinBytes(utf8("HPKE-v1"), suite, utf8(label), secret));
}

function labeledExpand(suite: Bytes, key: Bytes, label: string, info: Bytes, length: number): Promise<Bytes> {
  // The length is written as two bytes with the high one fixed at 0, and it is part of what gets
  // hashed.
  const labeled = joinBytes(Uint8Array.of(0, length), utf8("HPKE-v1"), suite, utf8(label), info);
  return hkdfExpand(key, labeled, length);
}

/** HKDF with SHA-256 (RFC 5869), for at most 32 bytes. */
export function hkdfExtract(salt: Bytes, secret: Bytes): Promise<Bytes> {
  // Web Crypto refuses an empty HMAC key. HMAC pads short keys with zeros, so 32 zero bytes give
  // the result that an empty salt would.
  return hmac(salt.length > 0 ? salt : new Uint8Array(32), secret);
}

export async function hkdfExpand(key: Bytes, info: Bytes, length: number): Promise<Bytes> {
  // Just the first block of the expansion, with its counter byte 1. It has 32 bytes, so 12 for a
  // nonce are its beginning, and a greater length would still yield 32.
  return (await hmac(key, joinBytes(info, Uint8Array.of(1)))).slice(0, length);
}

async function hmac(key: Bytes, data: Bytes): Promise<Bytes> {
  const algorithm = { name: "HMAC", hash: "SHA-256" };
  const imported = await crypto.subtle.importKey("raw", key, algorithm, false, ["sign"]);
  return new Uint8Array(await crypto.subtle.sign("HMAC", imported, data));
}
