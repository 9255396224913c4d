/**
 * Ed25519 and X25519 for a Web Crypto that lacks them. The layer takes over the crypto object's key operations
 * for the curves it is given and for the keys it has made. Everything else still reaches the browser's own
 * implementation, and callers never learn which of the two served them.
 */
import { ed25519, x25519 } from "@noble/curves/ed25519.js";
import { type Bytes, fromBase64Url, joinBytes, toBase64Url } from "./bytes";
import { type Curve, PKCS8_PREFIXES } from "./device-keys";

const CURVES = { Ed25519: ed25519, X25519: x25519 };
/**
 * The length holds for both curves and for both halves of a pair, so `makeKey` needs a single
 * check.
 */
const KEY_BYTES = 32;
/**
 * `generatePair` sorts the requested usages with this list. A usage that is neither here nor
 * "verify" lands on neither key.
 */
const PRIVATE_USAGES: KeyUsage[] = ["sign", "deriveBits", "deriveKey"];

/**
 * Looks like a key of the platform. Its bytes stay outside, in `keyMaterial`: scripts can't read them, and a
 * copy of the object, such as the one that storing it makes, is no key any more.
 */
class FallbackCryptoKey implements CryptoKey {
  constructor(
    readonly type: "public" | "private",
    readonly algorithm: { name: Curve },
    readonly extractable: boolean,
    readonly usages: KeyUsage[],
  ) {}
}

/**
 * Only `makeKey` adds entries and only `materialOf` reads them. The map is weak, so the bytes can
 * be collected together with their key object.
 */
const keyMaterial = new WeakMap<FallbackCryptoKey, Bytes>();

type Operation =
  "generateKey" | "importKey" | "exportKey" | "sign" | "verify" | "deriveBits" | "wrapKey" | "unwrapKey";

/**
 * Changes the given object in place. Creating, importing and unwrapping are claimed by curve name,
 * the other operations by the class of the key. A second call on the same object wraps the methods
 * of the first, so its curves are tried first and the earlier ones still work behind them.
 */
export function installCurveFallback(subtle: SubtleCrypto, curves: readonly Curve[]): void {
  /** An operation that answers undefined leaves the call to the browser. */
  function replace<Arguments extends unknown[]>(name: Operation, own: (...args: Arguments) => unknown): void {
    // Must be read before the property is redefined below, or the replacement would call itself
    // without end.
    const native = subtle[name];
    // Only null and undefined fall through, so a `false` from `verify` stands as the answer. The
    // async wrapper turns a synchronous throw into a rejected promise, as callers of Web Crypto
    // expect, and `Reflect.apply` supplies the receiver that native methods insist on.
    const value = async (...args: Arguments) => own(...args) ?? Reflect.apply(native, subtle, args);
    Object.defineProperty(subtle, name, { value, writable: true, configurable: true });
  }
  // With curves ["X25519"], "x25519" gives "X25519", while { name: "Ed25519" } gives undefined and
  // so goes to the browser.
  const served = (algorithm: AlgorithmIdentifier) => curves.find((curve) => isCurve(algorithm, curve));

  replace("generateKey", (algorithm: AlgorithmIdentifier, extractable: boolean, usages: KeyUsage[]) => {
    const curve = served(algorithm);
    return curve && generatePair(curve, extractable, usages);
  });

  replace(
    "importKey",
    (
      format: KeyFormat,
      data: BufferSource | JsonWebKey,
      algorithm: AlgorithmIdentifier,
      extractable: boolean,
      usages: KeyUsage[],
    ) => {
      const curve = served(algorithm);
      return curve && importKey(curve, format, data, extractable, usages);
    },
  );

  replace("exportKey", (format: KeyFormat, key: CryptoKey) => {
    if (!(key instanceof FallbackCryptoKey)) return undefined;
    return format === "jwk" ? exportJsonWebKey(key) : exportBytes(format, key).buffer;
  });

  replace("sign", (algorithm: AlgorithmIdentifier, key: CryptoKey, data: BufferSource) =>
    isKeyOf("Ed25519", algorithm, key) ? sign(key, data) : undefined,
  );

  replace(
    "verify",
    (algorithm: AlgorithmIdentifier, key: CryptoKey, signature: BufferSource, data: BufferSource) =>
      isKeyOf("Ed25519", algorithm, key) ? verify(key, signature, data) : undefined,
  );

  replace("deriveBits", (algorithm: EcdhKeyDeriveParams, key: CryptoKey, length?: number | null) =>
    isKeyOf("X25519", algorithm, key) ? deriveBits(key, algorithm.public, length) : undefined,
  );

  // `exportBytes` runs before anything is wrapped, so a key that isn't extractable, or a format
  // such as "jwk", is refused there.
  replace(
    "wrapKey",
    (format: KeyFormat, key: CryptoKey, wrappingKey: CryptoKey, wrapping: AlgorithmIdentifier) =>
      key instanceof FallbackCryptoKey
        ? wrapBytes(subtle, exportBytes(format, key), wrappingKey, wrapping)
        : undefined,
  );

  replace(
    "unwrapKey",
    (
      format: KeyFormat,
      wrapped: BufferSource,
      wrappingKey: CryptoKey,
      wrapping: AlgorithmIdentifier,
      algorithm: AlgorithmIdentifier,
      extractable: boolean,
      usages: KeyUsage[],
    ) => {
      // The fifth argument names the curve of the key inside. `wrapping` only describes the cipher
      // around it.
      const curve = served(algorithm);
      if (!curve) return undefined;
      // The asynchronous part is a function of its own so that the callback can still answer a
      // plain undefined above. Were the callback itself async, it would return a promise, which is
      // never undefined, and no unwrapping would reach the browser.
      const open = async () => {
        const bytes = await unwrapBytes(subtle, wrapped, wrappingKey, wrapping);
        try {
          return importKey(curve, format, bytes, extractable, usages);
        } finally {
          // `makeKey` has stored its own copy by now, so the new key survives this. The bytes are
          // wiped on a failed import too.
          bytes.fill(0);
        }
      };
      return open();
    },
  );
}

/**
 * Web Crypto matches algorithm names without regard to case, so "ed25519" has to count as well.
 */
function isCurve(algorithm: AlgorithmIdentifier, curve: Curve): boolean {
  const name = typeof algorithm === "string" ? algorithm : algorithm.name;
  return name.toLowerCase() === curve.toLowerCase();
}

/**
 * Key and requested algorithm must both match. A fallback X25519 key passed to "Ed25519" signing
 * gives false, and the call goes on to the browser, which refuses an object that isn't its own
 * key.
 */
function isKeyOf(curve: Curve, algorithm: AlgorithmIdentifier, key: CryptoKey): key is FallbackCryptoKey {
  return key instanceof FallbackCryptoKey && key.algorithm.name === curve && isCurve(algorithm, curve);
}

function makeKey(
  type: "public" | "private",
  curve: Curve,
  material: Uint8Array,
  extractable: boolean,
  usages: KeyUsage[],
): FallbackCryptoKey {
  // Every fallback key is made here, so later steps can count on 32 bytes. An import of 31 raw
  // bytes ends in a DataError.
  if (material.length !== KEY_BYTES) {
    throw new DOMException(`${curve} ${type} keys are 32 bytes`, "DataError");
  }
  // Public keys are extractable whatever the caller asked for.
  const key = new FallbackCryptoKey(type, { name: curve }, type === "public" || extractable, usages);
  // The copy is essential: `generatePair` and the unwrapping zero their buffers right afterwards,
  // which would otherwise turn the stored key into zeros.
  keyMaterial.set(key, new Uint8Array(material));
  return key;
}

/**
 * Returns the stored array itself, not a copy. Callers must neither write to it nor hand it out.
 */
function materialOf(key: FallbackCryptoKey): Bytes {
  const material = keyMaterial.get(key);
  if (material) return material;
  throw new DOMException(
    "This key's material is gone (keys made by the fallback can't be copied)",
    "OperationError",
  );
}

function generatePair(curve: Curve, extractable: boolean, usages: KeyUsage[]): CryptoKeyPair {
  const secret = CURVES[curve].utils.randomSecretKey();
  // ["sign", "verify"] is split into "verify" for the public key and "sign" for the private one.
  // ["deriveBits"] leaves the public key with no usages.
  const publicUsages = usages.filter((usage) => usage === "verify");
  const privateUsages = usages.filter((usage) => PRIVATE_USAGES.includes(usage));
  const pair = {
    publicKey: makeKey("public", curve, CURVES[curve].getPublicKey(secret), true, publicUsages),
    privateKey: makeKey("private", curve, secret, extractable, privateUsages),
  };
  secret.fill(0);
  return pair;
}

function importKey(
  curve: Curve,
  format: KeyFormat,
  data: BufferSource | JsonWebKey,
  extractable: boolean,
  usages: KeyUsage[],
): FallbackCryptoKey {
  if (isBufferSource(data)) {
    const bytes = bytesOf(data);
    if (format === "raw") return makeKey("public", curve, bytes, true, usages);
    if (format === "pkcs8") {
      const prefix = PKCS8_PREFIXES[curve];
      // The prefix has 16 bytes, so exactly 48 are accepted. The two curves' prefixes differ in
      // one byte, which is enough to refuse an X25519 key offered as Ed25519.
      if (bytes.length !== prefix.length + KEY_BYTES || prefix.some((byte, index) => byte !== bytes[index])) {
        throw new DOMException(`Not a ${curve} PKCS#8 key`, "DataError");
      }
      return makeKey("private", curve, bytes.subarray(prefix.length), extractable, usages);
    }
  } else if (format === "jwk") {
    // `d` is looked at before `x`, because a private JWK carries both and would otherwise be
    // imported as a public key.
    if (data.d) return makeKey("private", curve, fromBase64Url(data.d), extractable, usages);
    if (data.x) return makeKey("public", curve, fromBase64Url(data.x), true, usages);
  }
  // Also reached by "jwk" with bytes, as when unwrapping, and by a JWK with neither `d` nor `x`.
  throw new DOMException(`Unsupported ${curve} key format ${format}`, "NotSupportedError");
}

/** The key's own bytes, for the formats that are bytes. */
function exportBytes(format: KeyFormat, key: FallbackCryptoKey): Bytes {
  const material = exportableMaterial(key);
  // A copy, since the caller receives its buffer and could otherwise change the stored key.
  if (format === "raw" && key.type === "public") return new Uint8Array(material);
  if (format === "pkcs8" && key.type === "private") {
    return joinBytes(PKCS8_PREFIXES[key.algorithm.name], material);
  }
  throw new DOMException(`Unsupported ${key.algorithm.name} export format ${format}`, "NotSupportedError");
}

function exportJsonWebKey(key: FallbackCryptoKey): JsonWebKey {
  const material = exportableMaterial(key);
  const form = { kty: "OKP", crv: key.algorithm.name, ext: true };
  if (key.type === "public") return { ...form, x: toBase64Url(material) };
  // Only the secret is stored for a private key, so its public half is computed again for `x`.
  const publicKey = CURVES[key.algorithm.name].getPublicKey(material);
  return { ...form, x: toBase64Url(publicKey), d: toBase64Url(material) };
}

function exportableMaterial(key: FallbackCryptoKey): Bytes {
  const material = materialOf(key);
  if (!key.extractable) throw new DOMException("key is not extractable", "InvalidAccessError");
  return material;
}

function sign(key: FallbackCryptoKey, data: BufferSource): ArrayBuffer {
  if (key.type !== "private") throw new DOMException("sign needs a private key", "InvalidAccessError");
  // Copying into a new array makes `.buffer` hold the signature and nothing else, even if the
  // library returned a view of something larger.
  return new Uint8Array(ed25519.sign(bytesOf(data), materialOf(key))).buffer;
}

function verify(key: FallbackCryptoKey, signature: BufferSource, data: BufferSource): boolean {
  // Stands outside the `try`, so that lost key material rejects and isn't mistaken for a bad
  // signature.
  const material = materialOf(key);
  try {
    // The library's default accepts encodings that the standard, and so every native implementation, refuses.
    return ed25519.verify(bytesOf(signature), bytesOf(data), material, { zip215: false });
  } catch {
    // The library throws on malformed input, such as a signature that isn't 64 bytes long. For the
    // caller that is simply an invalid signature.
    return false;
  }
}

function deriveBits(key: FallbackCryptoKey, other: CryptoKey, length?: number | null): ArrayBuffer {
  // The computation needs the other key's bytes from `keyMaterial`, so a public key that the
  // browser made itself is refused here.
  if (!(other instanceof FallbackCryptoKey) || other.type !== "public" || other.algorithm.name !== "X25519") {
    throw new DOMException("X25519 needs the other side's public key", "InvalidAccessError");
  }
  const secret = sharedSecret(materialOf(key), materialOf(other));
  // Without a length, or with null, all 256 bits come back as 32 bytes; 128 gives the first 16.
  // `slice` copies, so the buffer is no longer than the result.
  return new Uint8Array(secret).slice(0, Math.ceil((length ?? 256) / 8)).buffer;
}

function sharedSecret(secretKey: Bytes, publicKey: Bytes): Uint8Array {
  try {
    return x25519.getSharedSecret(secretKey, publicKey);
  } catch {
    // With keys of the right length, the library refuses nothing else.
    throw new DOMException("X25519 produced an all-zero secret", "OperationError");
  }
}

/**
 * The browser wraps only keys of its own, so other bytes pass through it as an HMAC key. What comes out is just
 * what it would have made of the real key, so a sealed key opens natively once the browser knows its curve.
 */
async function wrapBytes(
  subtle: SubtleCrypto,
  bytes: Bytes,
  wrappingKey: CryptoKey,
  wrapping: AlgorithmIdentifier,
): Promise<ArrayBuffer> {
  // HMAC lengths count bits: a PKCS#8 private key of 48 bytes gives 384.
  const carrier = { name: "HMAC", hash: "SHA-256", length: bytes.length * 8 };
  try {
    // The carrier must be extractable, or `wrapKey` would refuse it. These calls pass through the
    // replaced methods too, but HMAC is no served curve, so they reach the browser.
    const carried = await subtle.importKey("raw", bytes, carrier, true, ["sign"]);
    return await subtle.wrapKey("raw", carried, wrappingKey, wrapping);
  } finally {
    // Takes ownership of `bytes`: the exported copy is erased whether or not wrapping succeeded.
    bytes.fill(0);
  }
}

async function unwrapBytes(
  subtle: SubtleCrypto,
  wrapped: BufferSource,
  wrappingKey: CryptoKey,
  wrapping: AlgorithmIdentifier,
): Promise<Bytes> {
  // No length is given, because the size isn't known before opening. `importKey` checks it
  // afterwards.
  const carrier = { name: "HMAC", hash: "SHA-256" };
  const carried = await subtle.unwrapKey("raw", wrapped, wrappingKey, wrapping, carrier, true, ["sign"]);
  return new Uint8Array(await subtle.exportKey("raw", carried));
}

function isBufferSource(data: BufferSource | JsonWebKey): data is BufferSource {
  return data instanceof ArrayBuffer || ArrayBuffer.isView(data);
}

function bytesOf(data: BufferSource): Bytes {
  // A view may cover only part of its buffer, so offset and length must be kept. The result shares
  // memory with the input and isn't a copy.
  return data instanceof ArrayBuffer
    ? new Uint8Array(data)
    : new Uint8Array(data.buffer, data.byteOffset, data.byteLength);
}
