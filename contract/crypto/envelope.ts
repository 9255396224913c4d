/** Opens end-to-end encrypted messages. This client never makes one: its own messages go out plain. */
import { Aes256Gcm, CipherSuite, DhkemX25519HkdfSha256, HkdfSha256 } from "@hpke/core";
import { AttachmentFormatError, aesGcmDecrypt } from "./aes-gcm";
import { type Bytes, fromBase64, readUtf8, utf8 } from "./bytes";
import { ENVELOPE_KEY_INFO } from "./labels";
import { type EnvelopeHeader, SIGNING_TEXTS, verifySignedText } from "./signed-texts";

/** Everything but the header is base64. */
export interface MessageEnvelope {
  header: EnvelopeHeader;
  nonce: string;
  ciphertext: string;
  /** The sending device's signature over all of the above, as it is carried. */
  signature: string;
  /** The content key, wrapped for one device: what HPKE encapsulated, and what it sealed. */
  enc: string;
  wrappedKey: string;
}

/** Opens what was sealed to a key pair. Its private key can't be exported, so the public half must come along. */
export async function hpkeOpen(
  recipient: CryptoKeyPair,
  enc: string,
  info: Bytes,
  additionalData: Bytes,
  ciphertext: string,
): Promise<Bytes> {
  const suite = new CipherSuite({
    kem: new DhkemX25519HkdfSha256(),
    kdf: new HkdfSha256(),
    aead: new Aes256Gcm(),
  });
  const parameters = { recipientKey: recipient, enc: fromBase64(enc), info };
  return new Uint8Array(await suite.open(parameters, fromBase64(ciphertext), additionalData));
}

/** The content's text. Every failure is an `AttachmentFormatError` that tells where opening stopped. */
export async function openEnvelope(
  envelope: MessageEnvelope,
  senderSigningKey: string,
  deviceId: string,
  encryption: CryptoKeyPair,
): Promise<string> {
  const header = SIGNING_TEXTS.header(envelope.header);
  const signed = SIGNING_TEXTS.envelope(header, envelope.nonce, envelope.ciphertext);
  if (!(await verifySignedText(senderSigningKey, signed, envelope.signature))) {
    throw new AttachmentFormatError("signature verification failed");
  }
  const contentKey = await unwrapContentKey(envelope, deviceId, encryption);
  try {
    const iv = fromBase64(envelope.nonce);
    const content = await aesGcmDecrypt(contentKey, iv, fromBase64(envelope.ciphertext), utf8(header));
    return readUtf8(content);
  } catch {
    throw new AttachmentFormatError("content decryption failed");
  } finally {
    contentKey.fill(0);
  }
}

async function unwrapContentKey(
  envelope: MessageEnvelope,
  deviceId: string,
  encryption: CryptoKeyPair,
): Promise<Bytes> {
  // Names the message and the receiving device, so that a wrapped key serves no other.
  const binding = utf8(`${envelope.header.messageId}\n${deviceId}`);
  try {
    return await hpkeOpen(encryption, envelope.enc, utf8(ENVELOPE_KEY_INFO), binding, envelope.wrappedKey);
  } catch {
    throw new AttachmentFormatError("key unwrap failed");
  }
}
