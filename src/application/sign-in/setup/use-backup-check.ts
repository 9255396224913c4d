/*
 * Asks the service once for each session and attempt, and keeps the answer together with the
 * attempt it belongs to.
 */
import { useEffect, useState } from "react";
import { keyBackupStatus } from "../../api/account-key-backup-api";
import type { ApiOwner } from "../../api/api";

/** "unknown" when the service couldn't be asked. */
type Backup = "checking" | "exists" | "missing" | "unknown";

/** Whether the service has a backup of the account's keys. */
export function useBackupCheck(session: ApiOwner): { backup: Backup; checkAgain: () => void } {
  const [attempt, setAttempt] = useState(0);
  const [answer, setAnswer] = useState<{ attempt: number; backup: Backup } | null>(null);
  useEffect(() => {
    let wanted = true;
    const take = (backup: Backup) => {
      if (wanted) setAnswer({ attempt, backup });
    };
    keyBackupStatus(session).then(
      ({ exists }) => take(exists ? "exists" : "missing"),
      () => take("unknown"),
    );
    return () => {
      wanted = false;
    };
  }, [session, attempt]);
  // After checkAgain raises attempt from 0 to 1, the answer kept for 0 no longer matches, so
  // "checking" shows at once without a reset of the state.
  const backup = answer?.attempt === attempt ? answer.backup : "checking";
  return { backup, checkAgain: () => setAttempt((last) => last + 1) };
}
