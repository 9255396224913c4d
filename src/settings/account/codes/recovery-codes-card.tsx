/** Codes that move the account to another address when its own is lost. */
import { Download, TriangleAlert } from "lucide-react";
import { useState } from "react";
import {
  makeRecoveryCodes,
  recoveryCodesStatus,
  revokeRecoveryCodes,
} from "../../../application/api/account-api";
import { useEngine, useServerFeature } from "../../../application/state/engine-context";
import { CopyButton } from "../../../application/ui/copy";
import { useAction } from "../../../application/ui/data/action";
import { Loaded } from "../../../application/ui/data/loaded";
import { useOnlineData } from "../../../application/ui/data/online-data";
import { ErrorBanner } from "../../../application/ui/forms/forms";
import { offerFile } from "../../../application/ui/offer-file";
import { Card } from "../../../application/ui/settings/settings-card";
import { formatDayLabel, inText } from "../../../i18n/dates";
import { CardForm } from "../card-form";
import { CurrentPassword } from "../current-password";
import { SecretCodes } from "./secret-codes";

type Purpose = "make" | "revoke";

/**
 * The feature check stays outside, so without the feature no status is requested and the hooks of
 * `RecoveryCodes` never run conditionally.
 */
export function RecoveryCodesCard() {
  return useServerFeature("recovery-codes") && <RecoveryCodes />;
}

/**
 * The card moves between three views. With `purpose` and `fresh` both null it offers its buttons;
 * a purpose brings up the password form instead; and fresh codes stay on show until the user says
 * they are saved. The line with the counts remains through all of them, since it depends on the
 * status alone.
 */
function RecoveryCodes() {
  const engine = useEngine();
  const status = useOnlineData(() => recoveryCodesStatus(engine), [engine]);
  const action = useAction();
  const [purpose, setPurpose] = useState<Purpose | null>(null);
  // The card takes only counts and a date from the status, so a new set can be read from this
  // state alone. Setting it to null takes the codes off the screen for good.
  const [fresh, setFresh] = useState<readonly string[] | null>(null);
  // Opening or cancelling the form drops the last error, so a refused password isn't still
  // reported in the next attempt.
  const ask = (next: Purpose | null) => {
    action.setError(null);
    setPurpose(next);
  };
  // Uses `run` without a problem text, because the form itself holds back an empty password.
  const confirm = (password: string) =>
    action.run(async () => {
      // The form that calls this is shown only while a purpose is set, so the other branch can
      // only mean revoking.
      if (purpose === "make") setFresh((await makeRecoveryCodes(engine, password)).codes);
      else await revokeRecoveryCodes(engine, password);
      // Comes after the request, so a failure leaves the form open with its password for another
      // try. On success the form goes, and the reload fetches the new counts.
      setPurpose(null);
      status.reload();
    });
  return (
    <Card
      title="Recovery codes"
      sub="If you lose access to your email, one of these codes moves your account to a new address (sign-in › Having trouble signing in? › I can't get into my email). They don't restore encryption keys; keep your encryption recovery key as well."
    >
      <Loaded from={status} shape={<p className="faint">Checking…</p>}>
        {({ remaining, total, createdAt }) => (
          <>
            <p>
              {total > 0 ? `${remaining} of ${total} left` : "You have no recovery codes."}
              {total > 0 && createdAt !== null && ` · made ${inText(formatDayLabel(createdAt))}`}
            </p>
            {!fresh && !purpose && (
              <div className="card-form-buttons">
                <button type="button" className="button secondary small" onClick={() => ask("make")}>
                  {total > 0 ? "Make a new set" : "Make recovery codes"}
                </button>
                {total > 0 && (
                  <button
                    type="button"
                    className="button secondary small quiet-danger"
                    onClick={() => ask("revoke")}
                  >
                    Revoke
                  </button>
                )}
              </div>
            )}
          </>
        )}
      </Loaded>
      <ErrorBanner text={action.error} />
      {fresh && <FreshCodes codes={fresh} onDone={() => setFresh(null)} />}
      {purpose && (
        <PasswordForm purpose={purpose} busy={action.busy} onSubmit={confirm} onCancel={() => ask(null)} />
      )}
    </Card>
  );
}

/**
 * Used for both the clipboard and the download, so the two hold the same text.
 */
function recoveryCodesFile(codes: readonly string[]): string {
  const head = [
    "Vantro account recovery codes",
    "Each works once. Keep them somewhere safe, away from this computer.",
  ];
  // The empty strings make a blank line after the heading and a line break at the end: codes "A"
  // and "B" end the file as a blank line, "A", "B" and a final newline.
  return [...head, "", ...codes, ""].join("\n");
}

/**
 * Three ways mark the codes as kept: copying them from the list, the copy button and the download.
 * The last button calls `onDone` whether or not any of them was used.
 */
function FreshCodes({ codes, onDone }: { codes: readonly string[]; onDone: () => void }) {
  const text = recoveryCodesFile(codes);
  const [isKept, setKept] = useState(false);
  const keep = () => setKept(true);
  // The file is built in the browser from codes already here, with no further request. They count
  // as kept as soon as the file has been offered.
  const download = () => {
    offerFile(new Blob([text], { type: "text/plain" }), "vantro-recovery-codes.txt");
    keep();
  };
  return (
    <>
      <p className="banner warning" role="status">
        <TriangleAlert size={16} aria-hidden />
        Save these now. They won't be shown again, and they replace any codes you had before.
      </p>
      <SecretCodes label="Recovery codes" codes={codes} isKept={isKept} onKept={keep} />
      <div className="card-form-buttons">
        <CopyButton text={text} label="Copy the recovery codes" onCopied={keep} />
        <button type="button" className="button secondary small" onClick={download}>
          <Download size={14} aria-hidden />
          Download
        </button>
        <button type="button" className="button small" onClick={onDone}>
          I've saved them
        </button>
      </div>
    </>
  );
}

interface PasswordFormProps {
  purpose: Purpose;
  busy: boolean;
  onSubmit: (password: string) => void;
  onCancel: () => void;
}

/**
 * The password is state of this form alone, so it is gone once the form is cancelled or succeeds.
 * An empty one is stopped twice: the submit button is disabled, and the submit handler ignores it.
 */
function PasswordForm({ purpose, busy, onSubmit, onCancel }: PasswordFormProps) {
  const [password, setPassword] = useState("");
  const submit = purpose === "make" ? "Make codes" : "Revoke codes";
  return (
    <CardForm onSubmit={() => password && onSubmit(password)}>
      <CurrentPassword first label="Your password" disabled={busy} value={password} onValue={setPassword} />
      <div className="card-form-buttons">
        <button type="button" className="button secondary small" disabled={busy} onClick={onCancel}>
          Cancel
        </button>
        <button
          type="submit"
          className={purpose === "make" ? "button small" : "button danger small"}
          disabled={busy || password === ""}
        >
          {busy ? "Checking…" : submit}
        </button>
      </div>
    </CardForm>
  );
}
