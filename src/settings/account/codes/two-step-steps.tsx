/** The ways into and out of two-step sign-in, one question at a time. */
import { TriangleAlert } from "lucide-react";
import { useState } from "react";
import { useEngine } from "../../../application/state/engine-context";
import { copyAndTell } from "../../../application/ui/clipboard";
import type { Action } from "../../../application/ui/data/action";
import { QrCode } from "../../../application/ui/pictures/qr-code";
import { type TotpSetup, totpDisable, totpEnable, totpSetup } from "../account-settings-api";
import { CardForm } from "../card-form";
import { CurrentPassword } from "../current-password";
import { CodeField } from "./code-field";
import { SecretCodes } from "./secret-codes";
import "./two-step-steps.css";

/**
 * The action belongs to the card, which shows its error and clears it between steps. The forms
 * here show no error themselves; they only read the busy flag to lock their fields and buttons.
 */
interface StepProps {
  action: Action;
  onLeave: () => void;
}

/**
 * Trades the password for the secret that the next step shows. This step only asks for the setup;
 * `ScanStep` sends the request that turns two-step sign-in on.
 */
export function PasswordStep({
  action,
  onLeave,
  onSetUp,
}: StepProps & { onSetUp: (setup: TotpSetup) => void }) {
  const engine = useEngine();
  const [password, setPassword] = useState("");
  // The password is checked and sent exactly as typed, because spaces may be part of it.
  const submit = () =>
    action.submit(password ? null : "Enter your password.", async () => {
      // The parent answers this by opening the scan step, which unmounts this form and drops the
      // password.
      onSetUp(await totpSetup(engine, password));
    });
  return (
    <CardForm onSubmit={submit}>
      <p className="banner warning">
        <TriangleAlert size={16} aria-hidden />
        Vantro for Android can't ask for these codes yet, so signing in there with your password won't work
        while this is on. Devices that are signed in already stay signed in, and passkeys still work.
      </p>
      <CurrentPassword first disabled={action.busy} value={password} onValue={setPassword} />
      <div className="card-form-buttons">
        <LeaveButton label="Cancel" busy={action.busy} onClick={onLeave} />
        <button type="submit" className="button small" disabled={action.busy}>
          {action.busy ? "Checking…" : "Continue"}
        </button>
      </div>
    </CardForm>
  );
}

interface ScanStepProps extends StepProps {
  setup: TotpSetup;
  onEnabled: (backupCodes: readonly string[]) => void;
}

/**
 * Offers the same setup in two forms: the QR code carries the whole `uri`, and the key below it is
 * for typing by hand. The key is cut into groups of four for reading, so "ABCDEFGHIJ" shows as
 * "ABCD EFGH IJ"; the last group may be shorter.
 */
export function ScanStep({ setup: { secret, uri }, action, onLeave, onEnabled }: ScanStepProps) {
  const engine = useEngine();
  const [typed, setTyped] = useState("");
  // Apps often show the code in two halves, so whitespace is dropped before checking and sending:
  // "123 456" becomes "123456". The field keeps what was typed, and its limit of 7 allows for the
  // one space.
  const code = typed.replace(/\s/g, "");
  // Exactly six digits are needed: "12345" and "12a456" both give the message instead of null.
  const submit = () =>
    action.submit(/^\d{6}$/.test(code) ? null : "Enter the 6-digit code your app shows.", async () => {
      // Enabling answers with the backup codes, and the parent carries them into the next step.
      onEnabled(await totpEnable(engine, code));
    });
  return (
    <CardForm onSubmit={submit}>
      <div className="two-step-steps-scan">
        <QrCode text={uri} label="QR code for your authenticator app" size={168} />
        <div>
          <h4>Scan this with your authenticator app</h4>
          <p className="muted">Or type this key into it:</p>
          <code dir="ltr">{secret.match(/.{1,4}/g)?.join(" ")}</code>
        </div>
      </div>
      <CodeField
        first
        isNumeric
        label="Then enter the 6-digit code it shows"
        maxLength={7}
        disabled={action.busy}
        value={typed}
        onValue={setTyped}
      />
      <div className="card-form-buttons">
        <LeaveButton label="Cancel" busy={action.busy} onClick={onLeave} />
        <button type="submit" className="button small" disabled={action.busy}>
          {action.busy ? "Turning on…" : "Turn on"}
        </button>
      </div>
    </CardForm>
  );
}

/**
 * The codes come from the parent's step and aren't kept here, so `onDone`, which returns the card
 * to idle, removes them.
 */
export function BackupCodesStep({ codes, onDone }: { codes: readonly string[]; onDone: () => void }) {
  const engine = useEngine();
  const [isKept, setKept] = useState(false);
  // Copies one code per line. Whether they count as kept follows from what the copying answers, so
  // it isn't assumed beforehand.
  const copy = async () => setKept(await copyAndTell(engine, codes.join("\n"), "Backup codes copied."));
  return (
    <>
      <div className="banner warning" role="status">
        <TriangleAlert size={16} aria-hidden />
        <div>
          <strong>Two-step sign-in is on. Save these backup codes now.</strong>
          <p>Each works once, if you lose your phone. They won't be shown again.</p>
        </div>
      </div>
      <SecretCodes label="Backup codes" codes={codes} isKept={isKept} onKept={() => setKept(true)} />
      <div className="card-form-buttons">
        <button type="button" className="button secondary small" onClick={() => void copy()}>
          Copy
        </button>
        <button type="button" className="button small" onClick={onDone}>
          I've saved them
        </button>
      </div>
    </>
  );
}

/**
 * Needs the password and a second proof. Since a backup code will do as well, the field isn't
 * limited to digits and the check asks only for something that isn't blank, not for six digits as
 * in `ScanStep`.
 */
export function OffStep({ action, onLeave, onDisabled }: StepProps & { onDisabled: () => void }) {
  const engine = useEngine();
  const [password, setPassword] = useState("");
  const [code, setCode] = useState("");
  // A code of spaces counts as missing, while a password of spaces doesn't.
  const isReady = password !== "" && code.trim() !== "";
  const submit = () =>
    action.submit(isReady ? null : "Enter your password and a code.", async () => {
      // Only the ends are trimmed: " 123456 " is sent as "123456", but a space inside the code
      // stays.
      await totpDisable(engine, password, code.trim());
      onDisabled();
    });
  return (
    <CardForm onSubmit={submit}>
      <CurrentPassword first disabled={action.busy} value={password} onValue={setPassword} />
      <CodeField
        label="Code from your app, or a backup code"
        maxLength={20}
        disabled={action.busy}
        value={code}
        onValue={setCode}
      />
      <div className="card-form-buttons">
        <LeaveButton label="Keep it on" busy={action.busy} onClick={onLeave} />
        <button type="submit" className="button danger small" disabled={action.busy}>
          {action.busy ? "Turning off…" : "Turn off"}
        </button>
      </div>
    </CardForm>
  );
}

interface LeaveButtonProps {
  label: string;
  busy: boolean;
  onClick: () => void;
}

/** Not while the service is at work: what it answers would open the next step all the same. */
function LeaveButton({ label, busy, onClick }: LeaveButtonProps) {
  // Being of type "button", it doesn't submit the form it stands in.
  return (
    <button type="button" className="button secondary small" disabled={busy} onClick={onClick}>
      {label}
    </button>
  );
}
