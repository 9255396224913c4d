/**
 * This device's key pairs, and the account's identity key, which is rebuilt from its seed whenever it is needed.
 * Private keys can't be exported. Where the browser can't store such keys, they are kept wrapped under a key
 * that it can store.
 */
import { type Bytes, fromBase64Url, joinBytes, toBase64 } from "./bytes";

export type Curve = "Ed25519" | "X25519";

/** A private key wrapped for storage: AES-GCM over its PKCS#8 form. */
export interface SealedPrivateKey {
  wrappingKey: CryptoKey;
  iv: Bytes;
  wrapped: Bytes;
}

export interface DeviceKeySet {
  signing: CryptoKeyPair;
  encryption: CryptoKeyPair;
  /** Base64 of the raw public keys. */
  signingPublic: string;
  encryptionPublic: string;
  /** Present only for a pair whose private key the browser can't store by itself. */
  sealedSigning?: SealedPrivateKey;
  sealedEncryption?: SealedPrivateKey;
}

const PAIR_USAGES: Record<Curve, KeyUsage[]> = { Ed25519: ["sign", "verify"], X25519: ["deriveBits"] };
const PRIVATE_USAGES: Record<Curve, KeyUsage[]> = { Ed25519: ["sign"], X25519: ["deriveBits"] };

/** What stands before the 32 key bytes in the PKCS#8 form of a private key (RFC 8410). */
export const PKCS8_PREFIXES: Record<Curve, Bytes> = {
  Ed25519: pkcs8Prefix(0x70),
  X25519: pkcs8Prefix(0x6e),
};

function pkcs8Prefix(curve: number): Bytes {
  return Uint8Array.of(0x30, 0x2e, 2, 1, 0, 0x30, 5, 6, 3, 0x2b, 0x65, curve, 4, 0x22, 4, 0x20);
}

export async function generateDeviceKeys(): Promise<DeviceKeySet> {
  const signing = await generateStorablePair("Ed25519", await canStoreEd25519Keys());
  const encryption = await generateStorablePair("X25519", await canStoreX25519Keys());
  return {
    signing: signing.pair,
    encryption: encryption.pair,
    signingPublic: toBase64(await exportRawPublicKey(signing.pair.publicKey)),
    encryptionPublic: toBase64(await exportRawPublicKey(encryption.pair.publicKey)),
    ...(signing.sealed && { sealedSigning: signing.sealed }),
    ...(encryption.sealed && { sealedEncryption: encryption.sealed }),
  };
}

async function generateStorablePair(
  curve: Curve,
  storable: boolean,
): Promise<{ pair: CryptoKeyPair; sealed?: SealedPrivateKey }> {
  return storable ? { pair: await generatePair(curve, false) } : generateSealedKeyPair(curve);
}

export function generateX25519Pair(): Promise<CryptoKeyPair> {
  return generatePair("X25519", false);
}

async function generatePair(curve: Curve, extractable: boolean): Promise<CryptoKeyPair> {
  // The platform's types know the pairs of RSA and EC only.
  return (await crypto.subtle.generateKey({ name: curve }, extractable, PAIR_USAGES[curve])) as CryptoKeyPair;
}

/** The pair to use now, whose private key can't be exported any more, and its form for storage. */
export async function generateSealedKeyPair(
  curve: Curve,
): Promise<{ pair: CryptoKeyPair; sealed: SealedPrivateKey }> {
  const { privateKey, publicKey } = await generatePair(curve, true);
  const wrappingKey = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, [
    "wrapKey",
    "unwrapKey",
  ]);
  const iv = crypto.getRandomValues(new Uint8Array(12));
  const wrapped = await crypto.subtle.wrapKey("pkcs8", privateKey, wrappingKey, { name: "AES-GCM", iv });
  const sealed = { wrappingKey, iv, wrapped: new Uint8Array(wrapped) };
  return { pair: { publicKey, privateKey: await unwrapSealedPrivateKey(curve, sealed) }, sealed };
}

export function unwrapSealedPrivateKey(curve: Curve, sealed: SealedPrivateKey): Promise<CryptoKey> {
  return crypto.subtle.unwrapKey(
    "pkcs8",
    sealed.wrapped,
    sealed.wrappingKey,
    { name: "AES-GCM", iv: sealed.iv },
    { name: curve },
    false,
    PRIVATE_USAGES[curve],
  );
}

const storableCurves = new Map<Curve, Promise<boolean>>();

function canStoreEd25519Keys(): Promise<boolean> {
  return canStoreKeys("Ed25519");
}

function canStoreX25519Keys(): Promise<boolean> {
  return canStoreKeys("X25519");
}

function canStoreKeys(curve: Curve): Promise<boolean> {
  const known = storableCurves.get(curve) ?? probeStorage(curve);
  storableCurves.set(curve, known);
  return known;
}

async function probeStorage(curve: Curve): Promise<boolean> {
  try {
    const { privateKey } = await generatePair(curve, false);
    // Storing a key clones it, and a key that the browser didn't make itself comes out as an empty record.
    const copy: unknown = structuredClone(privateKey);
    return copy instanceof CryptoKey && copy.algorithm.name === curve;
  } catch {
    return false;
  }
}

export async function exportRawPublicKey(publicKey: CryptoKey): Promise<Bytes> {
  return new Uint8Array(await crypto.subtle.exportKey("raw", publicKey));
}

export function importSigningPublicKey(bytes: Bytes): Promise<CryptoKey> {
  return crypto.subtle.importKey("raw", bytes, { name: "Ed25519" }, true, ["verify"]);
}

export function importEncryptionPublicKey(bytes: Bytes): Promise<CryptoKey> {
  return crypto.subtle.importKey("raw", bytes, { name: "X25519" }, true, []);
}

/** The private half of the account's identity key. */
export function importIdentitySigningKey(seed: Uint8Array): Promise<CryptoKey> {
  return importSeed(seed, false);
}

/** The account's identity key, as base64. */
export async function identityPublicKeyFromSeed(seed: Uint8Array): Promise<string> {
  const { x } = await crypto.subtle.exportKey("jwk", await importSeed(seed, true));
  if (!x) throw new Error("the browser didn't return the public key");
  return toBase64(fromBase64Url(x));
}

async function importSeed(seed: Uint8Array, extractable: boolean): Promise<CryptoKey> {
  if (seed.length !== 32) throw new Error("Ed25519 seed must be 32 bytes");
  const encoded = joinBytes(PKCS8_PREFIXES.Ed25519, seed);
  try {
    return await crypto.subtle.importKey("pkcs8", encoded, { name: "Ed25519" }, extractable, ["sign"]);
  } finally {
    encoded.fill(0);
  }
}
