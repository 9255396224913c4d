/** What the service's areas share. */
import type { Challenges } from "./accounts/device-proof";
import type { AccountRecord, DeviceRecord, SessionRecord, UserRecord } from "./accounts/records";
import type { Limits } from "./limits";
import type { Mails } from "./mails";
import type { Realtime } from "./realtime";
import type { Store } from "./store";
import type { Table } from "./table";
import type { Vault } from "./vault";

export interface Service {
  /** For the tables that one area keeps to itself. */
  /** What is kept outside of the store lies here. */
  readonly folder: string;
  readonly store: Store;
  readonly accounts: Table<AccountRecord>;
  readonly users: Table<UserRecord>;
  readonly devices: Table<DeviceRecord>;
  readonly sessions: Table<SessionRecord>;
  readonly vault: Vault;
  readonly mails: Mails;
  readonly limits: Limits;
  readonly challenges: Challenges;
  readonly realtime: Realtime;
  /** Origins of the pages that may use passkeys. */
  readonly webOrigins: readonly string[];
  /** When set, only who knows it can make an account. */
  readonly invitation: string | null;
  readonly passwordCost: number;
  now(): number;
}
