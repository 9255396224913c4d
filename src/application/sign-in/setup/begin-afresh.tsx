/** For somebody who has neither the recovery key nor a phone: the account goes on, without what was said before. */
import { useState } from "react";
import { digitsOnly } from "../../../../contract/accounts/account-rules";
import { formatEnd } from "../../../i18n/dates";
import { useText } from "../../../i18n/text";
import { authErrorText } from "../../account/auth-error-text";
import { StepHeading } from "../../account/step-heading";
import { requestFreshStart, sendFreshStartCode } from "../../api/fresh-start-api";
import { useAction } from "../../ui/data/action";
import { BackButton, Form, SubmitButton, TextField, TextLinkButton } from "../../ui/forms/forms";
import type { SetupWayProps } from "./setup-way";

interface BeginAfreshProps extends Pick<SetupWayProps, "creds"> {
  /** The account may get new keys now. */
  onGranted: () => void;
  onBack: () => void;
}

export function BeginAfresh({ creds, onGranted, onBack }: BeginAfreshProps) {
  const text = useText();
  const [sentTo, setSentTo] = useState<string | null>(null);
  const [code, setCode] = useState("");
  /** Why it has to wait. */
  const [waiting, setWaiting] = useState<string | null>(null);
  const action = useAction(authErrorText);

  const send = () =>
    action.run(async () => {
      const { email } = await sendFreshStartCode(creds);
      setWaiting(null);
      setCode("");
      setSentTo(email);
    });
  const begin = () =>
    action.run(async () => {
      const answer = await requestFreshStart(creds, digitsOnly(code));
      if (answer.state === "granted") return onGranted();
      setSentTo(null);
      setWaiting(text("afresh_waits", { devices: answer.devices.join(", "), time: formatEnd(answer.from) }));
    });

  return (
    <Form onSubmit={sentTo === null ? send : begin}>
      <BackButton disabled={action.busy} onClick={onBack} />
      <StepHeading title={text("afresh_title")} />
      {waiting ? (
        <p role="alert">{waiting}</p>
      ) : (
        <>
          <p>{text("afresh_stays")}</p>
          <p className="banner warning">{text("afresh_closed")}</p>
          <p>{text("afresh_others")}</p>
          <p>{text("afresh_key_first")}</p>
        </>
      )}
      {sentTo === null ? (
        <SubmitButton label={text("afresh_send")} busyLabel={text("common_sending")} action={action} />
      ) : (
        <>
          <p role="status">{text("setup_code_sent", { email: sentTo })}</p>
          <TextField
            first
            label={text("setup_code_label")}
            inputMode="numeric"
            autoComplete="one-time-code"
            maxLength={7}
            value={code}
            onValue={setCode}
          />
          <SubmitButton
            label={text("afresh_title")}
            busyLabel={text("afresh_busy")}
            action={action}
            disabled={digitsOnly(code).length !== 6}
          />
          <fieldset className="forms-links" disabled={action.busy}>
            <TextLinkButton label={text("common_send_new_code")} onClick={send} />
          </fieldset>
        </>
      )}
    </Form>
  );
}
