import { useId, useState } from "react";
import { decodeRecoveryKey } from "../../../contract/crypto/recovery-key";
import { describeWith, ReadableError } from "../../application/readable-error";
import { unlockReminders } from "../../application/reminders/reminder-changes";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Form, FormField, SubmitButton } from "../../application/ui/forms/forms";

const describeUnlocking = describeWith("Couldn't unlock reminders.");

export function RemindersUnlockCard() {
  const engine = useEngine();
  const id = useId();
  const [typed, setTyped] = useState("");
  const unlocking = useAction(describeUnlocking);
  const unlock = () =>
    unlocking.run(async () => {
      const seed = await decodeRecoveryKey(typed);
      if (!seed) throw new ReadableError("That isn't a recovery key. Check it and try again.");
      try {
        await unlockReminders(engine, seed);
      } finally {
        seed.fill(0);
      }
    });
  return (
    <section className="card">
      <h2>Unlock reminders on this browser</h2>
      <p className="muted">
        Reminders are encrypted with a key from your encryption recovery key. This browser was set up before
        reminders existed, so it needs your recovery key once. It stays here and is never sent.
      </p>
      <Form onSubmit={() => void unlock()}>
        <FormField id={id} label="Recovery key">
          <textarea
            id={id}
            className="input later-recovery-key"
            rows={3}
            autoComplete="off"
            spellCheck={false}
            value={typed}
            onChange={(event) => setTyped(event.target.value)}
          />
        </FormField>
        <SubmitButton
          label="Unlock reminders"
          busyLabel="Unlocking…"
          action={unlocking}
          disabled={typed.trim() === ""}
        />
      </Form>
    </section>
  );
}
