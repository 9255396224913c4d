import { RecoveryKeyForm } from "../../application/account/keys/recovery-key-form";
import { unlockReminders } from "../../application/reminders/reminder-changes";
import { useEngine } from "../../application/state/engine-context";

export function RemindersUnlockCard() {
  const engine = useEngine();
  return (
    <section className="card">
      <h2>Unlock reminders on this computer</h2>
      <p className="muted">
        Reminders are encrypted with a key from your encryption recovery key. This computer was set up before
        reminders existed, so it needs your recovery key once. It stays here and is never sent.
      </p>
      <RecoveryKeyForm
        label="Unlock reminders"
        failure="Couldn't unlock reminders."
        onUnlock={(seed) => unlockReminders(engine, seed)}
      />
    </section>
  );
}
