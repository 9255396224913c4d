/** Linking this browser by phone: what a phone's approval must prove before the seed it brings is used. */
import { type Bytes, fromBase64, toBase64, utf8 } from "./bytes";
import { type DeviceKeySet, exportRawPublicKey, generateX25519Pair } from "./device-keys";
import { hpkeOpen } from "./envelope";
import { PAIRING_INFO } from "./labels";
import { SIGNING_TEXTS, seedMatchesIdentity, verifySignedText } from "./signed-texts";

/** A refused approval; its message is for the user. */
export class PairingError extends Error {
  override readonly name = "PairingError";
}

/** What the phone leaves for the new browser, all of it in base64. */
export interface PairingApproval {
  identityKey: string;
  /** The identity key's signature over the new browser's keys. */
  certificate: string;
  sealedIdentity: string;
  sealedEnc: string;
}

/** The key to which the phone seals the seed. It serves one link. */
export interface TransferKey {
  pair: CryptoKeyPair;
  publicKey: string;
}

export async function makeTransferKeyPair(): Promise<TransferKey> {
  const pair = await generateX25519Pair();
  return { pair, publicKey: toBase64(await exportRawPublicKey(pair.publicKey)) };
}

/** Answers the account's identity seed, which the caller overwrites when done with it. */
export async function openPairingApproval(
  approval: PairingApproval,
  keys: DeviceKeySet,
  transfer: TransferKey,
): Promise<Bytes> {
  const seed = await openSeed(approval, keys, transfer);
  try {
    await checkApproval(approval, keys, seed);
    return seed;
  } catch (error) {
    seed.fill(0);
    throw error;
  }
}

async function openSeed(
  approval: PairingApproval,
  keys: DeviceKeySet,
  transfer: TransferKey,
): Promise<Bytes> {
  const binding = fromBase64(keys.signingPublic);
  try {
    return await hpkeOpen(
      transfer.pair,
      approval.sealedEnc,
      utf8(PAIRING_INFO),
      binding,
      approval.sealedIdentity,
    );
  } catch {
    throw new PairingError("The approval couldn't be opened. Start again.");
  }
}

async function checkApproval(approval: PairingApproval, keys: DeviceKeySet, seed: Bytes): Promise<void> {
  const { identityKey, certificate } = approval;
  if (seed.length !== 32 || !(await seedMatchesIdentity(seed, identityKey))) {
    throw new PairingError("The account's identity didn't match. Linking was stopped.");
  }
  const certified = SIGNING_TEXTS.deviceCert(identityKey, keys.signingPublic, keys.encryptionPublic);
  if (!(await verifySignedText(identityKey, certified, certificate))) {
    throw new PairingError("The approval wasn't signed for this computer. Linking was stopped.");
  }
}

/** Six groups of five digits, by which people compare a device's signing key on two screens. */
export async function pairingFingerprint(signingPublic: string): Promise<string> {
  const digest = new DataView(await crypto.subtle.digest("SHA-256", fromBase64(signingPublic)));
  const groups = Array.from({ length: 6 }, (_, group) => {
    const value = digest.getUint8(group * 5) * 2 ** 32 + digest.getUint32(group * 5 + 1);
    return String(value % 100_000).padStart(5, "0");
  });
  return groups.join(" ");
}
