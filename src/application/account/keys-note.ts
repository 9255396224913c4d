/** Where nobody has backed up the account's keys, its password doesn't open it on a computer that has left it. */
import { useEffect, useState } from "react";
import { keyBackupStatus } from "../api/account-key-backup-api";
import { useEngine, useServerFeature } from "../state/engine-context";

/** Empty when signing in is enough to come back. It is looked up whenever the question is put. */
export function useKeysNote(isAsking = true): string {
  const engine = useEngine();
  const hasBackups = useServerFeature("key-backup");
  const [isMissing, setMissing] = useState(false);
  useEffect(() => {
    if (!isAsking || !hasBackups) return;
    keyBackupStatus(engine).then(
      ({ exists }) => setMissing(!exists),
      () => {},
    );
  }, [engine, isAsking, hasBackups]);
  return isMissing
    ? " This account has no key backup, so you'll also need your recovery key or a phone that is set up."
    : "";
}
