/**
 * Ed25519 and X25519 for a Web Crypto that lacks them. The layer takes over the key operations of the crypto
 * object for the curves it is told to serve and for the keys it has made; everything else still reaches the
 * browser's own implementation, and callers never learn which of the two served them.
 */
import { ed25519, x25519 } from "@noble/curves/ed25519.js";
import { type Bytes, fromBase64Url, joinBytes, toBase64Url } from "./bytes";
import { type Curve, PKCS8_PREFIXES } from "./device-keys";

type KeyType = "public" | "private";
type ErrorName = "DataError" | "NotSupportedError" | "InvalidAccessError" | "OperationError";

/**
 * Looks like a platform key. Its bytes stay out of the object, so that page code can't read them and a copy
 * (storing a key makes one) is worthless.
 */
class FallbackCryptoKey {
  constructor(
    readonly type: KeyType,
    readonly algorithm: { name: Curve },
    readonly extractable: boolean,
    readonly usages: KeyUsage[],
  ) {}
}

const keyMaterial = new WeakMap<object, Bytes>();

const CURVES = { Ed25519: ed25519, X25519: x25519 };
const PRIVATE_USAGES: KeyUsage[] = ["sign", "deriveBits", "deriveKey"];
