/** Asks for the recovery key, for something that this browser was set up without. */
import { useId, useState } from "react";
import type { Bytes } from "../../../../contract/crypto/bytes";
import { decodeRecoveryKey } from "../../../../contract/crypto/recovery-key";
import { describeWith, ReadableError } from "../../readable-error";
import { useAction } from "../../ui/data/action";
import { Form, FormField, SubmitButton } from "../../ui/forms/forms";
import "./recovery-key-form.css";

interface RecoveryKeyFormProps {
  /** Such as "Unlock reminders". */
  label: string;
  failure: string;
  /** The seed is overwritten once this has ended. */
  onUnlock: (seed: Bytes) => Promise<void>;
}

/**
 * Decodes what was typed and lends the seed to `onUnlock`. The typed text stays in the field after
 * a failure, so that it can be corrected.
 */
export function RecoveryKeyForm({ label, failure, onUnlock }: RecoveryKeyFormProps) {
  const id = useId();
  const [typed, setTyped] = useState("");
  const unlocking = useAction(describeWith(failure));
  const unlock = () =>
    unlocking.run(async () => {
      const seed = await decodeRecoveryKey(typed);
      // Thrown inside the action, so that it is handled like any other failure and `onUnlock`
      // isn't called.
      if (!seed) throw new ReadableError("That isn't a recovery key. Check it and try again.");
      // Runs on success and on failure alike. `onUnlock` gets this very array, not a copy, so its
      // promise must not settle while anything still reads the seed; whoever needs it longer has
      // to copy it.
      await onUnlock(seed).finally(() => seed.fill(0));
    });
  return (
    <Form onSubmit={() => void unlock()}>
      <FormField id={id} label="Recovery key">
        <textarea
          id={id}
          className="input recovery-key-form"
          rows={3}
          dir="ltr"
          autoComplete="off"
          spellCheck={false}
          value={typed}
          onChange={(event) => setTyped(event.target.value)}
        />
      </FormField>
      <SubmitButton label={label} busyLabel="Unlocking…" action={unlocking} disabled={typed.trim() === ""} />
    </Form>
  );
}
