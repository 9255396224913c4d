import { RecoveryKeyForm } from "../../application/account/keys/recovery-key-form";
import { unlockHistoryBackup } from "../../application/history/live-history";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { Card } from "../../application/ui/settings/settings-card";

/** Only for a browser that can't back up what it receives. */
export function HistoryUnlockCard() {
  const engine = useEngine();
  const isLocked = useAppState(({ history }) => history.backup.mode === "needs-keys");
  if (!isLocked) return null;
  return (
    <Card
      title="Unlock message history on this computer"
      sub="Your message history is encrypted with a key from your encryption recovery key. This computer was set up without it, so it needs your recovery key once. It stays here and is never sent."
    >
      <RecoveryKeyForm
        label="Unlock message history"
        failure="Couldn't unlock your message history."
        onUnlock={(seed) => unlockHistoryBackup(engine, seed)}
      />
    </Card>
  );
}
