/** Nonces that devices sign, and the check of what they signed. */
import { type ProofPurpose, SIGNING_TEXTS, verifySignedText } from "../../contract/crypto/signed-texts";
import { ApiFailure } from "../failure";
import { newToken } from "../secrets";
import type { Service } from "../service";
import type { DeviceRecord } from "./records";

const LIFETIME_MS = 5 * 60_000;

export type DeviceKeys = Pick<DeviceRecord, "signingKey" | "encryptionKey" | "certificate">;

export interface DeviceProof {
  deviceId: string;
  nonce: string;
  signature: string;
}

/** Each nonce is good for one signature. A restart forgets them, and the client asks for a new one. */
export class Challenges {
  private readonly expiry = new Map<string, number>();

  constructor(private readonly now: () => number) {}

  issue(): string {
    for (const [nonce, expiresAt] of this.expiry) if (expiresAt <= this.now()) this.expiry.delete(nonce);
    const nonce = newToken();
    this.expiry.set(nonce, this.now() + LIFETIME_MS);
    return nonce;
  }

  async check(purpose: ProofPurpose, nonce: string, signingKey: string, signature: string): Promise<void> {
    const expiresAt = this.expiry.get(nonce) ?? 0;
    this.expiry.delete(nonce);
    if (expiresAt <= this.now()) throw new ApiFailure(400, "invalid_nonce", "That took too long. Try again.");
    const text = SIGNING_TEXTS.authProof(purpose, nonce, signingKey);
    if (await verifySignedText(signingKey, text, signature)) return;
    throw new ApiFailure(403, "invalid_proof", "This device couldn't prove that the key is its own.");
  }
}

/** The identity key must have signed exactly these device keys. */
export async function checkCertificate(identityKey: string, device: DeviceKeys): Promise<void> {
  const text = SIGNING_TEXTS.deviceCert(identityKey, device.signingKey, device.encryptionKey);
  if (await verifySignedText(identityKey, text, device.certificate)) return;
  throw new ApiFailure(403, "invalid_certificate", "These keys weren't approved by the account.");
}

/** The device that made a login proof. Refusals are 401, which tells the client what became of its device. */
export async function provenDevice(
  service: Pick<Service, "devices" | "challenges">,
  proof: DeviceProof,
): Promise<DeviceRecord> {
  const device = service.devices.get(proof.deviceId);
  if (!device) throw new ApiFailure(401, "unknown_device", "The server doesn't know this device.");
  await service.challenges.check("login", proof.nonce, device.signingKey, proof.signature);
  // Read anew: it may have been removed while the signature was checked.
  const known = service.devices.get(device.id);
  if (known?.hasOldKeys) {
    throw new ApiFailure(
      401,
      "keys_replaced",
      "This account began afresh, and this device's keys are its old ones.",
    );
  }
  if (known?.revokedAt !== null) {
    throw new ApiFailure(401, "device_revoked", "This device was removed from your account.");
  }
  return device;
}
