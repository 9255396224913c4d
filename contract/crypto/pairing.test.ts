// @vitest-environment node
import { afterEach, expect, test, vi } from "vitest";
import { fromBase64 } from "./bytes";
import { generateDeviceKeys, identityPublicKeyFromSeed, importIdentitySigningKey } from "./device-keys";
import { hpkeOpen } from "./envelope";
import { PAIRING_INFO } from "./labels";
import { makeTransferKeyPair, openPairingApproval, PairingError, pairingFingerprint } from "./pairing";
import { SIGNING_TEXTS, signText } from "./signed-texts";
import { hpkeSeal } from "./testing/sealing";

// Watched, to see what becomes of the seed.
vi.mock(import("./envelope"), async (original) => {
  // The wrapper calls the real function, so approvals are truly decrypted while each result is
  // recorded.
  const actual = await original();
  return { ...actual, hpkeOpen: vi.fn(actual.hpkeOpen) };
});
// Forgets the recorded calls but keeps the wrapper working; otherwise the first recorded opening
// would belong to an earlier case.
afterEach(() => vi.clearAllMocks());

const SEED = Uint8Array.from({ length: 32 }, (_, index) => index);
/**
 * A full 32 bytes, so it passes the length check and is refused only by the comparison with the
 * identity key.
 */
const OTHER_SEED = new Uint8Array(32).fill(7);
const keys = await generateDeviceKeys();
const otherKeys = await generateDeviceKeys();
const transfer = await makeTransferKeyPair();

/** What the phone does once its user agrees. */
async function approve({ seed = SEED, sealedFor = keys, certified = keys, identitySeed = SEED } = {}) {
  // The identity key and the certificate come from the same seed, so a changed identitySeed still
  // gives a valid certificate and only the sealed seed disagrees with it.
  const identityKey = await identityPublicKeyFromSeed(identitySeed);
  const text = SIGNING_TEXTS.deviceCert(identityKey, certified.signingPublic, certified.encryptionPublic);
  const certificate = await signText(await importIdentitySigningKey(identitySeed), text);
  // Sealing for another browser changes this binding alone. The transfer key stays the same, so
  // the refusal shows that the binding counts.
  const binding = fromBase64(sealedFor.signingPublic);
  const sealed = await hpkeSeal(transfer.publicKey, PAIRING_INFO, binding, seed);
  return { identityKey, certificate, sealedIdentity: sealed.ciphertext, sealedEnc: sealed.enc };
}

test("an approval brings the account's seed", async () => {
  expect(await openPairingApproval(await approve(), keys, transfer)).toEqual(SEED);
});

const UNOPENED = "The approval couldn't be opened. Start again.";
const OTHER_IDENTITY = "The account's identity didn't match. Linking was stopped.";
const OTHER_BROWSER = "The approval wasn't signed for this computer. Linking was stopped.";

// The order of the checks decides the message: opening, then seed length and identity, then the
// certificate. Half a seed is 16 bytes and is stopped by its length, before it could reach the key
// import, which throws an error of its own for such a length.
test.each<[name: string, change: Parameters<typeof approve>[0], message: string]>([
  ["sealed for another browser", { sealedFor: otherKeys }, UNOPENED],
  ["with another account's seed", { seed: OTHER_SEED }, OTHER_IDENTITY],
  ["with another account's identity", { identitySeed: OTHER_SEED }, OTHER_IDENTITY],
  ["with half a seed", { seed: SEED.slice(16) }, OTHER_IDENTITY],
  ["that certifies other keys", { certified: otherKeys }, OTHER_BROWSER],
])("an approval %s is refused and leaves no seed behind", async (_name, change, message) => {
  const approval = await approve(change);
  await expect(openPairingApproval(approval, keys, transfer)).rejects.toThrow(new PairingError(message));
  // The recorded value is the very array that the opening returned, so it shows whether the seed
  // was overwritten after the refusal.
  const [opening] = vi.mocked(hpkeOpen).mock.settledResults;
  // A failed opening yields no seed to overwrite. Otherwise zeros are expected in the seed's own
  // length: 16 for the half seed, 32 for the rest.
  if (message === UNOPENED) expect(opening?.type).toBe("rejected");
  else expect(opening?.value).toEqual(new Uint8Array(change?.seed?.length ?? 32));
});

// The last group also covers the padding: its remainder is 6375, written as 06375.
test("the fingerprint is what the other device shows", async () => {
  // Worked out by other means than this code.
  expect(await pairingFingerprint("A6EHv/POEL4dcN0Y50vAmWfk1jCbpQ1fHdyGZBJVMbg=")).toBe(
    "10868 26021 16682 25109 70420 06375",
  );
});
