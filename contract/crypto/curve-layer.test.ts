// @vitest-environment node
import { expect, test } from "vitest";
import { joinBytes, toBase64Url, utf8 } from "./bytes";
import { installCurveFallback } from "./curve-layer";
import { type Curve, PKCS8_PREFIXES } from "./device-keys";
import { fromHex } from "./testing/sealing";

const native = crypto.subtle;
/** Served by the layer for both curves, while `native` stays as the platform made it. */
const fallback = Object.create(null) as SubtleCrypto;
// The operations sit on the prototype and work only with a real `SubtleCrypto` as `this`, so each
// one is bound to `native` before it is copied.
for (const name of Object.getOwnPropertyNames(SubtleCrypto.prototype)) {
  const operation: unknown = name === "constructor" ? null : Reflect.get(native, name);
  if (typeof operation === "function") Object.assign(fallback, { [name]: operation.bind(native) });
}
// Only the copy is handed over. That leaves `native` as an independent reference to compare with.
installCurveFallback(fallback, ["Ed25519", "X25519"]);

/**
 * One fixed IV for all seals: two of them can be compared byte by byte only if key and IV are the
 * same.
 */
const AES = { name: "AES-GCM", iv: new Uint8Array(12) };
// RFC 7748, section 6.1.
const SECRET = fromHex("5dafade0eaed6963904de9d7bc9a6208e7f665b912b9747ce6c2049c571ebee6");
const OTHER_PUBLIC = fromHex("8520f0098930a754748b7ddcb43ef75a0dbf3a0d26381af4eba4a98eaa9b4e6a");
const SHARED = fromHex("4a5d9d5ba4ce2de1728e3bf480350f25e07e21c947d19e3376f09b3c1e161742");

function importPrivate(subtle: SubtleCrypto, curve: Curve, secret: Uint8Array, extractable = true) {
  const usages: KeyUsage[] = curve === "Ed25519" ? ["sign"] : ["deriveBits"];
  // The PKCS#8 form of these keys is a constant prefix followed by the 32 secret bytes, so a known
  // secret can be given to either implementation.
  const encoded = joinBytes(PKCS8_PREFIXES[curve], secret);
  return subtle.importKey("pkcs8", encoded, { name: curve }, extractable, usages);
}

async function generate(curve: Curve, extractable = false): Promise<CryptoKeyPair> {
  const usages: KeyUsage[] = curve === "Ed25519" ? ["sign", "verify"] : ["deriveBits"];
  return (await fallback.generateKey({ name: curve }, extractable, usages)) as CryptoKeyPair;
}

test("signatures are those of the platform, and each side accepts the other's", async () => {
  const text = utf8("to be signed");
  const own = await generate("Ed25519", true);
  const jwk = await fallback.exportKey("jwk", own.privateKey);
  const pkcs8 = await fallback.exportKey("pkcs8", own.privateKey);
  // The key moves from the layer to the platform in its exported form, so both sign with the same
  // secret.
  const twin = await native.importKey("pkcs8", pkcs8, "Ed25519", true, ["sign"]);
  // Matches loosely, because the platform's key may carry members that the layer's doesn't.
  expect(await native.exportKey("jwk", twin)).toMatchObject(jwk);

  // Web Crypto compares algorithm names without regard to case, and the layer has to do the same.
  const signature = await fallback.sign("ed25519", own.privateKey, text);
  // Ed25519 signatures are deterministic: the same key and text give the same bytes, so equality
  // can be asked for here.
  expect(signature).toEqual(await native.sign("Ed25519", twin, text));

  const raw = await fallback.exportKey("raw", own.publicKey);
  for (const subtle of [native, fallback]) {
    const publicKey = await subtle.importKey("raw", raw, "Ed25519", true, ["verify"]);
    expect(await subtle.verify("Ed25519", publicKey, signature, text)).toBe(true);
    expect(await subtle.verify("Ed25519", publicKey, signature, utf8("another text"))).toBe(false);
    // With 63 bytes instead of 64 the answer is false, not an error.
    expect(await subtle.verify("Ed25519", publicKey, signature.slice(1), text)).toBe(false);
  }
});

test("a signature that only lenient rules accept is refused", async () => {
  // The point 1, written as the field's size plus 1: its signature is valid for any text unless encodings are checked.
  const point = fromHex(`ee${"ff".repeat(30)}7f`);
  // The import accepts this point; it is the verification that has to refuse it.
  const publicKey = await fallback.importKey("raw", point, "Ed25519", true, ["verify"]);
  // The first 32 bytes encode the point 1 and the last 32 the number 0, which satisfies the
  // signature equation for such a key whatever the text is.
  const signature = joinBytes(Uint8Array.of(1), new Uint8Array(63));
  expect(await fallback.verify("Ed25519", publicKey, signature, utf8("any text"))).toBe(false);
});

test("key agreement gives the secret of the standard", async () => {
  for (const subtle of [native, fallback]) {
    const privateKey = await importPrivate(subtle, "X25519", SECRET);
    // A public X25519 key has no usages of its own; "deriveBits" belongs to the private key.
    const publicKey = await subtle.importKey("raw", OTHER_PUBLIC, "X25519", true, []);
    const agreement = { name: "X25519", public: publicKey };
    expect(new Uint8Array(await subtle.deriveBits(agreement, privateKey, 256))).toEqual(SHARED);
    // A shorter request gets the beginning of the same secret: 128 bits are its first 16 bytes.
    const half = await subtle.deriveBits(agreement, privateKey, 128);
    expect(new Uint8Array(half)).toEqual(SHARED.slice(0, 16));
  }
});

test.each<Curve>(["Ed25519", "X25519"])("a sealed %s key is the same whoever sealed it", async (curve) => {
  // A key of the platform, so the layer has to work with wrapping keys that it didn't make.
  const wrappingKey = await native.generateKey({ name: "AES-GCM", length: 256 }, false, [
    "wrapKey",
    "unwrapKey",
  ]);
  const seal = async (subtle: SubtleCrypto) =>
    subtle.wrapKey("pkcs8", await importPrivate(subtle, curve, SECRET), wrappingKey, AES);
  // Equal sealed bytes mean that both sides encode the private key identically before they encrypt
  // it.
  const sealed = await seal(fallback);
  expect(sealed).toEqual(await seal(native));

  const usages: KeyUsage[] = curve === "Ed25519" ? ["sign"] : ["deriveBits"];
  for (const subtle of [native, fallback]) {
    // Each side opens what the layer sealed, so stored keys stay readable when a browser gains or
    // lacks the curve.
    const key = await subtle.unwrapKey("pkcs8", sealed, wrappingKey, AES, { name: curve }, true, usages);
    expect(await subtle.exportKey("jwk", key)).toMatchObject({ d: toBase64Url(SECRET), crv: curve });
  }
});

test("each half of a pair gets its own usages, and only the private one can be kept in", async () => {
  const { publicKey, privateKey } = await generate("Ed25519");
  // The pair was asked for as not extractable, yet that applies to the private half alone.
  expect(publicKey).toMatchObject({ type: "public", extractable: true, usages: ["verify"] });
  expect(privateKey).toMatchObject({ type: "private", extractable: false, usages: ["sign"] });
  // The secret must not be a visible member of the key object, where logging or serializing would
  // reveal it.
  expect(JSON.stringify(privateKey)).not.toContain("material");
});

/**
 * The name completes the title of the test. The error's name is compared as well as its message,
 * since callers of Web Crypto tell failures apart by it.
 */
const REFUSALS: [name: string, error: string, message: string, act: () => Promise<unknown>][] = [
  [
    "a public key that is too short",
    "DataError",
    "X25519 public keys are 32 bytes",
    () => fallback.importKey("raw", new Uint8Array(31), "X25519", true, []),
  ],
  [
    "a private key of the other curve",
    "DataError",
    "Not a X25519 PKCS#8 key",
    () =>
      fallback.importKey("pkcs8", joinBytes(PKCS8_PREFIXES.Ed25519, SECRET), "X25519", true, ["deriveBits"]),
  ],
  [
    "an unknown format",
    "NotSupportedError",
    "Unsupported Ed25519 key format spki",
    () => fallback.importKey("spki", SECRET, "Ed25519", true, []),
  ],
  [
    "a JSON Web Key without a key",
    "NotSupportedError",
    "Unsupported Ed25519 key format jwk",
    () => fallback.importKey("jwk", { kty: "OKP" }, "Ed25519", true, []),
  ],
  [
    "exporting what must stay in",
    "InvalidAccessError",
    "key is not extractable",
    async () => fallback.exportKey("jwk", (await generate("X25519")).privateKey),
  ],
  [
    "exporting a private key as a public one",
    "NotSupportedError",
    "Unsupported X25519 export format raw",
    async () => fallback.exportKey("raw", (await generate("X25519", true)).privateKey),
  ],
  [
    "signing with a public key",
    "InvalidAccessError",
    "sign needs a private key",
    async () => fallback.sign("Ed25519", (await generate("Ed25519")).publicKey, SECRET),
  ],
  [
    "an agreement with a private key",
    "InvalidAccessError",
    "X25519 needs the other side's public key",
    async () => {
      // The private key stands in both places, and the one given as `public` must be refused for
      // its type.
      const { privateKey } = await generate("X25519");
      return fallback.deriveBits({ name: "X25519", public: privateKey }, privateKey, 256);
    },
  ],
  [
    "a public key that gives everybody the same secret",
    "OperationError",
    "X25519 produced an all-zero secret",
    async () => {
      // The import succeeds because the length is right; the refusal comes only once the secret
      // has been derived.
      const publicKey = await fallback.importKey("raw", new Uint8Array(32), "X25519", true, []);
      return fallback.deriveBits(
        { name: "X25519", public: publicKey },
        (await generate("X25519")).privateKey,
        256,
      );
    },
  ],
  [
    "a key without its material",
    "OperationError",
    "This key's material is gone (keys made by the fallback can't be copied)",
    async () => {
      // Extractable, so that the export isn't refused for that reason before the missing material
      // is noticed.
      const { privateKey } = await generate("Ed25519", true);
      // The copy has the same prototype and properties but is another object, so the material
      // can't be reached through what a copy takes along.
      const copy = Object.create(
        Object.getPrototypeOf(privateKey),
        Object.getOwnPropertyDescriptors(privateKey),
      );
      return fallback.exportKey("pkcs8", copy);
    },
  ],
];

test.each(REFUSALS)("refuses %s", async (_name, error, message, act) => {
  // The operation must answer with a rejected promise, as Web Crypto does; an error thrown at the
  // call itself would fail the test.
  await expect(act()).rejects.toMatchObject({ name: error, message });
});

test("a clone of a key is worthless", async () => {
  // The platform's own keys survive structured cloning, the way objects enter IndexedDB. Keys of
  // the layer don't, so they have to be stored in sealed or exported form.
  const signing = structuredClone((await generate("Ed25519", true)).privateKey);
  const encryption = structuredClone((await generate("X25519", true)).privateKey);
  const { publicKey } = await generate("X25519");
  await expect(fallback.exportKey("pkcs8", signing)).rejects.toThrow();
  await expect(fallback.sign("Ed25519", signing, SECRET)).rejects.toThrow();
  await expect(fallback.deriveBits({ name: "X25519", public: publicKey }, encryption, 256)).rejects.toThrow();
});
