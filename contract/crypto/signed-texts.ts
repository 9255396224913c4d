/** The texts that identities and devices sign, and how they are signed and checked. */
import { fromBase64, toBase64, utf8 } from "./bytes";
import { importIdentitySigningKey, importSigningPublicKey } from "./device-keys";
import { AUTH_PROOF_LABEL, DEVICE_CERT_LABEL, ENVELOPE_LABEL, SEED_CHECK_TEXT } from "./labels";

export type ProofPurpose = "login" | "register" | "add-device";

export interface EnvelopeHeader {
  messageId: string;
  conversationId: string;
  senderUserId: string;
  senderDeviceId: string;
  /** Milliseconds since the epoch. */
  sentAt: number;
  cls: "message" | "control";
}

/** Every field stands in these texts just as it is carried: keys in base64, a nonce as the service sent it. */
export const SIGNING_TEXTS = {
  /** Signed by the account's identity key: these are the keys of one of its devices. */
  deviceCert: (identityKey: string, signingPublic: string, encryptionPublic: string): string =>
    lines(DEVICE_CERT_LABEL, identityKey, signingPublic, encryptionPublic),

  /** Signed by a device to show that it holds its signing key. */
  authProof: (purpose: ProofPurpose, nonce: string, signingPublic: string): string =>
    lines(AUTH_PROOF_LABEL, purpose, nonce, signingPublic),

  /** Bound to the content of a message envelope, and the first part of what its sender signs. */
  header: (header: EnvelopeHeader): string =>
    lines(
      ENVELOPE_LABEL,
      header.messageId,
      header.conversationId,
      header.senderUserId,
      header.senderDeviceId,
      String(header.sentAt),
      header.cls,
    ),

  /** Signed by the device that sent a message envelope. */
  envelope: (headerText: string, nonce: string, ciphertext: string): string =>
    lines(headerText, nonce, ciphertext),
};

function lines(...parts: string[]): string {
  return parts.join("\n");
}

/** The signature as base64. */
export async function signText(privateKey: CryptoKey, text: string): Promise<string> {
  return toBase64(new Uint8Array(await crypto.subtle.sign({ name: "Ed25519" }, privateKey, utf8(text))));
}

/** Whether the signature holds; anything that can't be read as a key or a signature doesn't. */
export async function verifySignedText(publicKey: string, text: string, signature: string): Promise<boolean> {
  try {
    const key = fromBase64(publicKey);
    const signed = fromBase64(signature);
    if (key.length !== 32 || signed.length !== 64) return false;
    const verifier = await importSigningPublicKey(key);
    return await crypto.subtle.verify({ name: "Ed25519" }, verifier, signed, utf8(text));
  } catch {
    return false;
  }
}

/** Whether the seed is the private half of the identity key. */
export async function seedMatchesIdentity(seed: Uint8Array, identityKey: string): Promise<boolean> {
  const signature = await signText(await importIdentitySigningKey(seed), SEED_CHECK_TEXT);
  return verifySignedText(identityKey, SEED_CHECK_TEXT, signature);
}
