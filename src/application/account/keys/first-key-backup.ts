/**
 * The first backup of a new account's keys. Their seed is overwritten by now: without this backup, only the recovery key
 * opens the account on another device. So it is sent until the service has it, as long as the page lives; first with the
 * session of the set-up, then with that of the open account, which alone may renew itself from there on.
 */
import type { KeyBackupBlob } from "../../../../contract/crypto/key-backup";
import { saveKeyBackup } from "../../api/account-key-backup-api";
import { ApiError, type ApiOwner } from "../../api/api";
import type { EngineArea } from "../../engine/engine";

const FIRST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 60_000;

interface UnsavedBackup {
  accountId: string;
  password: string;
  backup: KeyBackupBlob;
  /** Who sends it. */
  session: ApiOwner;
}

let unsaved: UnsavedBackup | null = null;

export function sendFirstBackup(backup: UnsavedBackup): void {
  unsaved = backup;
  // Nobody waits for it, and its failure doesn't undo the set-up.
  void keepSending(backup.session);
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
  goLive(engine) {
    if (!unsaved || unsaved.accountId !== engine.device.account?.id) return;
    unsaved = { ...unsaved, session: engine };
    void keepSending(engine, engine.live);
  },
};
