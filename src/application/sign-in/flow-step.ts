/** The steps of the signed-out flow. Each carries what its screen needs, and nothing of it is ever stored. */
import type { Account, SessionGrant } from "../../../contract/accounts/account-records";
import type { DeviceRecord } from "../account/keys/device-record";
import type { SetupGrantSession } from "../account/setup-session";
import type { ApiOwner } from "../api/api";

/** What every screen of the flow works with. Its client has no session. */
export interface FlowContext extends ApiOwner {
  /** The name under which this browser signs in and joins the account's devices. */
  deviceName: string;
}

/** Before anybody is signed in. */
export type AccountStep =
  | {
      k: "signIn";
      notice?: string;
      email?: string;
      /** They were busy with this address and its password, and go on there. */
      byEmail?: boolean;
    }
  | { k: "signUp"; email: string }
  | { k: "verify"; email: string; password: string }
  | { k: "forgot"; email: string }
  | { k: "reset"; email: string }
  | { k: "recover"; email: string }
  | { k: "recoverConfirm"; ticket: string; newEmail: string };

/** An account is signed in, and this browser becomes one of its devices. */
export type SetupStep =
  | {
      /** Whether the account gets its first encryption keys or has some. */
      k: "create" | "addDevice";
      creds: SetupGrantSession;
      account: Account;
      /** Seals or opens the account's key backup. Absent after signing in without one. */
      password?: string;
      notice?: string;
    }
  | {
      k: "recoveryKey";
      device: DeviceRecord;
      grant: SessionGrant;
      code: string;
      /** The password opens the account's keys on other devices, too. */
      hasPassword: boolean;
      /** Why the device couldn't be stored; null when it was. */
      problem: string | null;
      /** Tries that again. */
      store: () => Promise<void>;
    }
  /** Everything is done but to open the app with the device. */
  | { k: "failed"; device: DeviceRecord; grant: SessionGrant; message: string };

export type FlowStep = AccountStep | SetupStep;
