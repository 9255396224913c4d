/** Brings the account's keys to this browser with the recovery key that the person has kept. */
import { type KeyboardEvent, useId, useState } from "react";
import { decodeRecoveryKey } from "../../../../contract/crypto/recovery-key";
import { useText } from "../../../i18n/text";
import { authErrorText } from "../../account/auth-error-text";
import { DeviceSetupError } from "../../account/errors";
import { addDeviceWithSeed } from "../../account/keys/enrolment";
import { useAction } from "../../ui/data/action";
import { Form, FormField, SubmitButton } from "../../ui/forms/forms";
import type { SetupWayProps } from "../setup/setup-way";
import "./recovery-key-entry.css";

export function RecoveryKeyEntry({ creds, account, deviceName, password, onEnrolled }: SetupWayProps) {
  const text = useText();
  const id = useId();
  const [typed, setTyped] = useState("");
  const action = useAction(authErrorText);

  const submit = () =>
    action.run(async () => {
      const seed = await decodeRecoveryKey(typed);
      if (!seed) throw new DeviceSetupError(text("setup_recovery_bad"));
      const enrolled = addDeviceWithSeed(creds, account, seed, deviceName, undefined, password);
      const { device } = await enrolled.finally(() => seed.fill(0));
      await onEnrolled(device);
    });

  // The key has room on three lines, but nobody who types it means to start a new one.
  const submitOnEnter = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    if (event.key !== "Enter") return;
    event.preventDefault();
    event.currentTarget.form?.requestSubmit();
  };

  return (
    <Form onSubmit={submit}>
      <FormField id={id} label={text("common_recovery_key")} hint={text("setup_recovery_hint")}>
        <textarea
          id={id}
          className="input recovery-key-entry"
          aria-describedby={`${id}-hint`}
          rows={3}
          dir="ltr"
          autoComplete="off"
          autoCapitalize="characters"
          spellCheck={false}
          // biome-ignore lint/a11y/noAutofocus: whoever chose this way came to type the key
          autoFocus
          value={typed}
          onChange={(event) => setTyped(event.target.value)}
          onKeyDown={submitOnEnter}
        />
      </FormField>
      <SubmitButton
        label={text("setup_button")}
        busyLabel={text("setup_busy")}
        action={action}
        disabled={typed.trim() === ""}
      />
    </Form>
  );
}
