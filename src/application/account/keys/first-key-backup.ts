/**
 * The first backup of an account's keys, made where a browser is set up. Their seed is overwritten by now: without this
 * backup, only the recovery key opens the account on another device. So it is sent until the service has it, as long as the
 * page lives; first with the session of the set-up, then with that of the open account, which alone may renew itself from
 * there on.
 */
import type { KeyBackupBlob } from "../../../../contract/crypto/key-backup";
import { me } from "../../api/account-api";
import { saveKeyBackup } from "../../api/account-key-backup-api";
import { ApiError, type ApiOwner } from "../../api/api";
import type { EngineArea } from "../../engine/engine";
import type { DeviceRecord } from "./device-record";

const FIRST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 60_000;

interface UnsavedBackup {
  deviceId: string;
  password: string;
  backup: KeyBackupBlob;
  /** Who sends it. Nobody does before the device is stored. */
  session?: ApiOwner;
}

let unsaved: UnsavedBackup | null = null;

export function holdBackup(backup: UnsavedBackup): void {
  unsaved = backup;
}

/** For a device whose account opens only later: its keys are on the disk, and the service may know that somebody has them. */
export function tellStored(session: ApiOwner, device: DeviceRecord): void {
  // Until its first request, another browser could still replace the new identity.
  me(session).catch(() => {});
  sendBackup(session, device);
}

/** Nobody waits for it, and its failure doesn't undo the set-up. */
function sendBackup(session: ApiOwner, { deviceId }: DeviceRecord, live?: AbortSignal): void {
  // One of another device is in vain: that device was never stored.
  unsaved = unsaved?.deviceId === deviceId ? { ...unsaved, session } : null;
  void keepSending(session, live);
}

async function keepSending(session: ApiOwner, live?: AbortSignal): Promise<void> {
  for (let pause = FIRST_PAUSE_MS; ; pause = Math.min(LONGEST_PAUSE_MS, 3 * pause)) {
    const sent = unsaved;
    if (sent?.session !== session || live?.aborted) return;
    const isSettled = await saveKeyBackup(session, sent.password, sent.backup).then(
      () => true,
      (error) => !(error instanceof ApiError && error.isTransient),
    );
    if (isSettled && unsaved === sent) unsaved = null;
    else await new Promise((resolve) => setTimeout(resolve, pause));
  }
}

export const FIRST_KEY_BACKUP: EngineArea = {
  goLive: (engine) => sendBackup(engine, engine.device, engine.live),
};
