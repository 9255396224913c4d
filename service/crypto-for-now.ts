/** Stands in for `src/crypto/signed-texts` and `src/crypto/pairing` until they are there. */
import { createHash, webcrypto } from "node:crypto";

export const SIGNING_TEXTS = {
  deviceCert: (identityKey: string, signingKey: string, encryptionKey: string) =>
    ["vantro-device-cert-v1", identityKey, signingKey, encryptionKey].join("\n"),
  authProof: (purpose: string, nonce: string, signingKey: string) =>
    ["vantro-auth-proof-v1", purpose, nonce, signingKey].join("\n"),
};

export async function signText(key: CryptoKey, text: string): Promise<string> {
  return Buffer.from(await webcrypto.subtle.sign("Ed25519", key, Buffer.from(text))).toString("base64");
}

export async function verifySignedText(publicKey: string, text: string, signature: string): Promise<boolean> {
  try {
    const raw = Buffer.from(publicKey, "base64");
    const key = await webcrypto.subtle.importKey("raw", raw, "Ed25519", false, ["verify"]);
    return await webcrypto.subtle.verify("Ed25519", key, Buffer.from(signature, "base64"), Buffer.from(text));
  } catch {
    return false;
  }
}

export async function pairingFingerprint(publicKey: string): Promise<string> {
  const bytes = createHash("sha256").update(Buffer.from(publicKey, "base64")).digest();
  const groups = [0, 5, 10, 15, 20, 25].map((at) =>
    String(bytes.readUIntBE(at, 5) % 100_000).padStart(5, "0"),
  );
  return groups.join(" ");
}

const PREFIX = Buffer.from("302e020100300506032b657004220420", "hex");

export function importIdentitySigningKey(seed: Uint8Array): Promise<CryptoKey> {
  const key = Buffer.concat([PREFIX, seed]);
  return webcrypto.subtle.importKey("pkcs8", key, "Ed25519", true, ["sign"]);
}

export async function identityPublicKeyFromSeed(seed: Uint8Array): Promise<string> {
  const { x = "" } = await webcrypto.subtle.exportKey("jwk", await importIdentitySigningKey(seed));
  return Buffer.from(x, "base64url").toString("base64");
}

export async function generateDeviceKeys() {
  const raw = async (key: CryptoKey) =>
    Buffer.from(await webcrypto.subtle.exportKey("raw", key)).toString("base64");
  const signing = (await webcrypto.subtle.generateKey("Ed25519", false, ["sign", "verify"])) as CryptoKeyPair;
  const encryption = (await webcrypto.subtle.generateKey("X25519", false, ["deriveBits"])) as CryptoKeyPair;
  const publicKeys = {
    signingPublic: await raw(signing.publicKey),
    encryptionPublic: await raw(encryption.publicKey),
  };
  return { signing, encryption, ...publicKeys };
}
