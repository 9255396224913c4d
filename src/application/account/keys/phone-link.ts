/** Linking this browser by phone: the service carries the link's code one way and the phone's approval the other. */
import { PairingStart, PairingStatus } from "../../../../contract/accounts/device-records";
import type { Bytes } from "../../../../contract/crypto/bytes";
import { type DeviceKeySet, generateDeviceKeys } from "../../../../contract/crypto/device-keys";
import {
  makeTransferKeyPair,
  openPairingApproval,
  type TransferKey,
} from "../../../../contract/crypto/pairing";
import { ApiClient } from "../../api/api";
import { path } from "../../api/path";

export interface PairingSession extends PairingStart {
  deviceName: string;
  /** The keys that the phone's approval certifies: this browser must be enrolled with them. */
  keys: DeviceKeySet;
  transfer: TransferKey;
}

export interface ApprovedPairing {
  status: "approved";
  /** The account's identity seed. Whoever gets it overwrites it, also when nobody waits for it any more. */
  seed: Bytes;
  identityKey: string;
  username: string;
  certificate: string;
}

export async function startPairing(base: string, deviceName: string): Promise<PairingSession> {
  const keys = await generateDeviceKeys();
  const transfer = await makeTransferKeyPair();
  const body = {
    deviceName,
    signingKey: keys.signingPublic,
    encryptionKey: keys.encryptionPublic,
    transferKey: transfer.publicKey,
  };
  const start = await new ApiClient(base).json("POST", "/v1/pairing", PairingStart, { body });
  return { ...start, deviceName, keys, transfer };
}

/** Asks once. An approval that doesn't hold is a `PairingError`; after any other failure it pays to ask again. */
export async function pollPairing(
  base: string,
  { pairingId, keys, transfer }: PairingSession,
): Promise<ApprovedPairing | Exclude<PairingStatus, { status: "approved" }>> {
  const answer = await new ApiClient(base).json("GET", path`/v1/pairing/${pairingId}`, PairingStatus);
  if (answer.status !== "approved") return answer;
  const seed = await openPairingApproval(answer, keys, transfer);
  const { identityKey, username, certificate } = answer;
  return { status: "approved", seed, identityKey, username, certificate };
}
