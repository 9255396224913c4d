import type { Account } from "../../../../contract/accounts/account-records";
import type { DeviceRecord } from "../../account/keys/device-record";
import type { SetupGrantSession } from "../../account/setup-session";

/** What every way to the account's keys works with. */
export interface SetupWayProps {
  /** The session of the account that has just signed in. */
  creds: SetupGrantSession;
  account: Account;
  deviceName: string;
  /** Absent after signing in with a passkey or through a provider. */
  password?: string;
  onEnrolled: (device: DeviceRecord) => Promise<void>;
}
