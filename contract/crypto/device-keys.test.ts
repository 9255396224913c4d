// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { fromBase64 } from "./bytes";
import type { Curve, DeviceKeySet } from "./device-keys";
import { loseCurves } from "./testing/missing-curves";

/**
 * `openPage` replaces this with what `loseCurves` returns. The empty default lets `afterEach` run
 * even when a test fails before that.
 */
let restore = () => {};

// What the browser can store is found out once per page, so each case is a page of its own.
beforeEach(() => vi.resetModules());
afterEach(() => restore());

/**
 * The order matters: the curves go missing first, then support is installed, and only then are the
 * modules under test loaded. After the module reset, the dynamic imports evaluate `device-keys`
 * afresh, with an empty record of which curves can be stored.
 */
async function openPage(missing: Curve[]) {
  restore = loseCurves(...missing);
  const { ensureCurveSupport } = await import("./curve-fallback");
  await ensureCurveSupport();
  return { ...(await import("./device-keys")), ...(await import("./signed-texts")) };
}

/**
 * The names stand in the order in which `generateDeviceKeys` adds them, since `toEqual` compares
 * arrays in order.
 */
const CASES: { missing: Curve[]; sealed: string[] }[] = [
  { missing: [], sealed: [] },
  { missing: ["X25519"], sealed: ["sealedEncryption"] },
  { missing: ["Ed25519", "X25519"], sealed: ["sealedSigning", "sealedEncryption"] },
];

test.each(CASES)("without $missing a device stores $sealed and works on", async ({ missing, sealed }) => {
  const page = await openPage(missing);
  const keys = await page.generateDeviceKeys();
  expect(Object.keys(keys).filter((name) => name.startsWith("sealed"))).toEqual(sealed);
  await expectUsable(keys);

  // As the stored record is read back: the sealed private keys are opened, the public ones come from their bytes.
  const stored: DeviceKeySet = { ...keys };
  // `structuredClone` does what storing would. The wrapping key is the browser's own and survives
  // it, which a fallback private key wouldn't.
  if (keys.sealedSigning) {
    stored.signing = {
      privateKey: await page.unwrapSealedPrivateKey("Ed25519", structuredClone(keys.sealedSigning)),
      publicKey: await page.importSigningPublicKey(fromBase64(keys.signingPublic)),
    };
  }
  if (keys.sealedEncryption) {
    stored.encryption = {
      privateKey: await page.unwrapSealedPrivateKey("X25519", structuredClone(keys.sealedEncryption)),
      publicKey: await page.importEncryptionPublicKey(fromBase64(keys.encryptionPublic)),
    };
  }
  await expectUsable(stored);

  async function expectUsable({ signing, encryption }: DeviceKeySet): Promise<void> {
    const signature = await page.signText(signing.privateKey, "text");
    expect(await page.verifySignedText(keys.signingPublic, "text", signature)).toBe(true);

    const other = await page.generateX25519Pair();
    const agree = (publicKey: CryptoKey, privateKey: CryptoKey) =>
      crypto.subtle.deriveBits({ name: "X25519", public: publicKey }, privateKey, 256);
    // Both sides must reach the same secret, which holds only if the public and the private key
    // belong together.
    expect(await agree(other.publicKey, encryption.privateKey)).toEqual(
      await agree(encryption.publicKey, other.privateKey),
    );
    for (const { privateKey } of [signing, encryption]) {
      await expect(crypto.subtle.exportKey("pkcs8", privateKey)).rejects.toThrow();
    }
  }
});

test.each<{ missing: Curve[] }>([{ missing: [] }, { missing: ["Ed25519"] }])(
  "the identity key comes from its seed, also without $missing",
  async ({ missing }) => {
    const page = await openPage(missing);
    // The bytes 0, 1, 2 up to 31.
    const seed = Uint8Array.from({ length: 32 }, (_, index) => index);
    // Worked out with another library.
    expect(await page.identityPublicKeyFromSeed(seed)).toBe("A6EHv/POEL4dcN0Y50vAmWfk1jCbpQ1fHdyGZBJVMbg=");
    // This import isn't extractable, while `identityPublicKeyFromSeed` imports the same seed as
    // extractable, because it reads the public key from the exported JWK.
    await expect(crypto.subtle.exportKey("jwk", await page.importIdentitySigningKey(seed))).rejects.toThrow();
    // `slice(1)` leaves 31 bytes, which the length check refuses before any import.
    await expect(page.identityPublicKeyFromSeed(seed.slice(1))).rejects.toThrow(
      "Ed25519 seed must be 32 bytes",
    );
  },
);
