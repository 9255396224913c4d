/** Opens the account's key backup: the service releases it for a code, and the password opens it here. */
import { useEffect, useEffectEvent, useState } from "react";
import { digitsOnly } from "../../../../contract/accounts/account-rules";
import { useText } from "../../../i18n/text";
import { authErrorText } from "../../account/auth-error-text";
import { addDeviceWithKeyBackup } from "../../account/keys/enrolment";
import { keyUnlockCodeRecentlySent, rememberKeyUnlockCodeSent } from "../../account/keys/key-unlock";
import { startKeyUnlock } from "../../api/account-key-backup-api";
import { useAction } from "../../ui/data/action";
import { Form, HiddenUsername, SubmitButton, TextField, TextLinkButton } from "../../ui/forms/forms";
import type { SetupWayProps } from "./setup-way";

interface KeyUnlockFormProps extends SetupWayProps {
  onSignOut: () => void;
  /** Leads to the other ways to the keys. */
  onRecovery: () => void;
}

export function KeyUnlockForm(props: KeyUnlockFormProps) {
  const { creds, account, deviceName, password, onEnrolled } = props;
  const text = useText();
  const { email } = account;
  const sessionId = creds.grant.session.id;
  const [sentTo, setSentTo] = useState(() => (keyUnlockCodeRecentlySent(sessionId) ? email : null));
  const [delivery, setDelivery] = useState<"email" | "fixed_code" | "none">("email");
  const [code, setCode] = useState("");
  const [timesResent, setTimesResent] = useState(0);
  const [typedPassword, setTypedPassword] = useState("");
  const [troubleOpen, setTroubleOpen] = useState(false);
  const action = useAction(authErrorText);
  const needsCode = delivery !== "none";
  const knownPassword = password || typedPassword;

  const unlock = async (releaseCode: string | null, secret: string) => {
    const { device } = await addDeviceWithKeyBackup(creds, account, releaseCode, secret, deviceName);
    await onEnrolled(device);
  };
  /** Whatever has failed, the next step may be another code: also when only an answer got lost. */
  const attempt = (step: () => Promise<void>) =>
    action.run(async () => {
      try {
        await step();
      } catch (error) {
        setTroubleOpen(true);
        throw error;
      }
    });
  const requestCode = () =>
    attempt(async () => {
      const answer = await startKeyUnlock(creds);
      const answered = answer.delivery ?? "email";
      if (answered === "email") rememberKeyUnlockCodeSent(sessionId);
      setDelivery(answered);
      setSentTo(answer.email);
      if (answered === "none" && password) await unlock(null, password);
    });
  const requestFirstCode = useEffectEvent(() => {
    if (sentTo === null) void requestCode();
  });
  useEffect(() => requestFirstCode(), []);

  const sendAgain = () => {
    setTimesResent((times) => times + 1);
    void requestCode();
  };

  const status = () => {
    if (delivery === "fixed_code") return text("setup_fixed_code");
    if (delivery === "none") return text("setup_no_code");
    if (sentTo !== null) return text("setup_code_sent", { email: sentTo });
    return text(action.busy ? "setup_code_sending" : "setup_code_will_send", { email });
  };
  const complete = (!needsCode || digitsOnly(code).length === 6) && knownPassword !== "";
  return (
    <Form onSubmit={() => attempt(() => unlock(needsCode ? code : null, knownPassword))}>
      <p role="status">{status()}</p>
      {needsCode && (
        <TextField
          // Whoever asked for a new code goes on to type it.
          key={timesResent}
          first
          label={text("setup_code_label")}
          inputMode="numeric"
          autoComplete="one-time-code"
          maxLength={7}
          value={code}
          onValue={setCode}
        />
      )}
      {!password && (
        <>
          <HiddenUsername email={email} />
          <TextField
            type="password"
            label={text("common_password")}
            hint={text("setup_password_hint")}
            autoComplete="current-password"
            value={typedPassword}
            onValue={setTypedPassword}
          />
        </>
      )}
      <SubmitButton
        label={text("setup_unlock")}
        busyLabel={text(sentTo === null ? "setup_unlock" : "setup_unlocking")}
        action={action}
        disabled={!complete}
      />
      <div className="forms-links">
        <TextLinkButton label={text("setup_trouble")} onClick={() => setTroubleOpen(!troubleOpen)} />
        <TextLinkButton label={text("setup_recovery")} onClick={props.onRecovery} />
      </div>
      {troubleOpen && (
        <div className="forms-links">
          {delivery === "email" && (
            <TextLinkButton label={text("common_send_new_code")} onClick={sendAgain} />
          )}
          <TextLinkButton label={text("common_use_other_account")} onClick={props.onSignOut} />
        </div>
      )}
    </Form>
  );
}
