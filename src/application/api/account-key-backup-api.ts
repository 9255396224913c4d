/** The account's key backup at the service, which releases it to a new device against a code. */
import * as v from "valibot";
import { KeyBackupBlob } from "../../../contract/accounts/account-records";
import { record } from "../../../contract/reading/record";
import { Done } from "./account-answers";
import type { ApiOwner } from "./api";

const KeyBackupStatus = record({ exists: v.boolean(), updatedAt: v.nullable(v.number()) });
const KeyBackupSaved = record({ updatedAt: v.number() });
const KeyUnlockStart = record({
  email: v.string(),
  expiresAt: v.number(),
  /** Absent means "email". */
  delivery: v.optional(v.picklist(["email", "fixed_code", "none"])),
});

export function keyBackupStatus({ api }: ApiOwner) {
  return api.json("GET", "/v2/account/key-backup", KeyBackupStatus);
}

export function saveKeyBackup({ api }: ApiOwner, password: string, backup: KeyBackupBlob) {
  // Also when the page goes away: the backup may hold the only copy of the account's keys.
  const options = { body: { password, backup }, keepalive: true };
  return api.json("PUT", "/v2/account/key-backup", KeyBackupSaved, options);
}

export function removeKeyBackup({ api }: ApiOwner) {
  return api.json("DELETE", "/v2/account/key-backup", Done);
}

/** Asks for the code that releases the key backup. */
export function startKeyUnlock({ api }: ApiOwner) {
  return api.json("POST", "/v2/account/key-backup/unlock/start", KeyUnlockStart, { body: {} });
}

/** Some accounts need no code. */
export function keyUnlock({ api }: ApiOwner, code: string | null): Promise<KeyBackupBlob> {
  const body = code === null ? {} : { code };
  return api.json("POST", "/v2/account/key-backup/unlock", KeyBackupBlob, { body });
}
