/**
 * The session of a device without an e-mail account. It signs in with the device's key and keeps its token in
 * memory only, so that every page load signs in again.
 */
import { DeviceSessionAnswer } from "../../../contract/accounts/device-records";
import { ApiClient, type ApiCredentials, ApiError } from "../api/api";
import { makeDeviceProof } from "../api/device-proof";
import type { DeviceRecord } from "./keys/device-record";

const REVOCATIONS = ["device_revoked", "keys_replaced", "account_disabled", "unknown_device"] as const;
export type Revocation = (typeof REVOCATIONS)[number];

export class DeviceKeySession implements ApiCredentials {
  private readonly setup: ApiClient;
  private current: string | null = null;
  private signingIn: Promise<boolean> | null = null;

  constructor(
    apiBase: string,
    private readonly device: Pick<DeviceRecord, "deviceId" | "keys">,
    private readonly onRevoked: (reason: Revocation) => void,
  ) {
    this.setup = new ApiClient(apiBase);
  }

  token(): string | null {
    return this.current;
  }

  adopt(answer: DeviceSessionAnswer): void {
    this.current = answer.sessionToken;
  }

  async forget(): Promise<void> {
    this.current = null;
  }

  async reauthenticate(): Promise<boolean> {
    this.signingIn ??= this.login().finally(() => {
      this.signingIn = null;
    });
    return this.signingIn;
  }

  private async login(): Promise<boolean> {
    try {
      const body = await makeDeviceProof(this.setup.base, this.device);
      this.adopt(await this.setup.json("POST", "/v1/auth/login", DeviceSessionAnswer, { body }));
      return true;
    } catch (error) {
      if (error instanceof ApiError && error.status === 401) {
        this.current = null;
        this.onRevoked(revocationOf(error));
      }
      return false;
    }
  }
}

/**
 * What has become of an account's device; null while the account still has it. The device's key gets an answer long after
 * its session has been forgotten.
 */
export async function findRevocation(
  base: string,
  device: Pick<DeviceRecord, "deviceId" | "keys">,
): Promise<Revocation | null> {
  const body = await makeDeviceProof(base, device);
  try {
    await new ApiClient(base).call("POST", "/v1/auth/login", { body });
    return null;
  } catch (error) {
    if (!(error instanceof ApiError) || error.isTransient) throw error;
    return REVOCATIONS.find((code) => code === error.code) ?? null;
  }
}

function revocationOf({ code }: ApiError): Revocation {
  return REVOCATIONS.find((known) => known === code) ?? "unknown_device";
}
