/**
 * Gives this browser the keys of the account that has just signed in: new ones, with the recovery key that goes with
 * them, or those that the account has already.
 */

import { Download, TriangleAlert } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { useText } from "../../i18n/text";
import { authErrorText } from "../account/auth-error-text";
import type { DeviceRecord } from "../account/device-record";
import { createIdentityAndRegister } from "../account/enrolment";
import type { SetupGrantSession } from "../account/setup-session";
import { useAction } from "../ui/action";
import { BackButton, Form, FormHeading, SubmitButton, TextLinkButton } from "../ui/forms";
import { CopyTextButton } from "./copy-text-button";
import { KeyUnlockForm } from "./key-unlock-form";
import { PhoneLinkScreen } from "./phone-link-screen";
import { RecoveryKeyEntry } from "./recovery-key-entry";
import type { SetupWayProps } from "./setup-way";
import { type Way, WayButtons, WayTabs } from "./setup-ways";
import "./device-setup.css";

/**
 * onEnrolled is left out because it has no place for the recovery key. onCreated takes over with
 * both.
 */
interface CreateIdentityScreenProps extends Omit<SetupWayProps, "onEnrolled"> {
  /** Called even when the screen is gone by then: nobody can make this recovery key again. */
  onCreated: (device: DeviceRecord, recoveryCode: string) => Promise<void>;
  onSignOut: () => void;
}

/**
 * One press makes the identity, registers this device and hands both results to the caller. While
 * that runs, the link to another account is off, so that nobody leaves in the middle.
 */
export function CreateIdentityScreen({
  creds,
  account,
  deviceName,
  password,
  ...props
}: CreateIdentityScreenProps) {
  const text = useText();
  const action = useAction(authErrorText);
  // Once the service has the new identity, only this page has its recovery key.
  const create = () =>
    action.run(async () => {
      const made = await createIdentityAndRegister(creds.accounts, account, deviceName, password);
      // Awaited inside the action, so the button stays busy until the caller is done and a failure
      // there is reported like one of the service. Unlike in DeviceSetupScreen, nothing here
      // checks whether the screen still shows.
      await props.onCreated(made.device, made.recoveryCode);
    });
  return (
    <Form onSubmit={create}>
      <FormHeading title={text("create_title")} sub={text("create_signed_in", { email: account.email })} />
      <p>{text("create_body")}</p>
      <SubmitButton label={text("create_button")} busyLabel={text("create_busy")} action={action} />
      <fieldset className="forms-links" disabled={action.busy}>
        <TextLinkButton label={text("common_use_other_account")} onClick={props.onSignOut} />
      </fieldset>
    </Form>
  );
}

interface RecoveryKeyRevealProps {
  /** Groups of symbols with dashes between them. */
  code: string;
  onDone: () => void;
}

/**
 * How long the copy button confirms before it offers to copy again.
 */
const COPIED_FOR_MS = 1500;

export function RecoveryKeyReveal({ code, onDone }: RecoveryKeyRevealProps) {
  const text = useText();
  // The ticked box does two things: it turns the button on and ends the question on leaving.
  // Taking the tick away brings both back.
  const [kept, setKept] = useState(false);
  useEffect(() => {
    // The desktop app's window would just refuse to close, without a word.
    if (kept || window.vantroDesktop) return;
    // Cancelling beforeunload makes the browser ask whether to leave. The wording is the browser's
    // own.
    const ask = (event: BeforeUnloadEvent) => event.preventDefault();
    window.addEventListener("beforeunload", ask);
    return () => window.removeEventListener("beforeunload", ask);
  }, [kept]);

  return (
    <div className="forms-step">
      <FormHeading title={text("reveal_title")} sub={text("reveal_sub")} />
      <div className="recovery-key">
        <figure aria-label={text("common_recovery_key")} dir="ltr">
          {code.split("-").map((group, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the key never changes, and its groups may be alike
            <span key={index}>{group}</span>
          ))}
        </figure>
        <div className="recovery-key-actions">
          <CopyTextButton value={code} confirmFor={COPIED_FOR_MS} />
          <button type="button" className="button secondary small" onClick={() => saveRecoveryKey(code)}>
            <Download size={14} aria-hidden />
            {text("reveal_save_file")}
          </button>
        </div>
      </div>
      <div className="banner warning forms-banner">
        <TriangleAlert size={16} aria-hidden />
        <span>{text("reveal_warning")}</span>
      </div>
      <label className="check">
        <input type="checkbox" checked={kept} onChange={(event) => setKept(event.target.checked)} />
        {text("reveal_stored")}
      </label>
      <button type="button" className="button large wide" disabled={!kept} onClick={onDone}>
        {text("reveal_open")}
      </button>
    </div>
  );
}

/**
 * Saves the key as a text file made in the page, without a request to the service. The empty
 * entries become blank lines, and the last one ends the file with a line break.
 */
function saveRecoveryKey(code: string): void {
  const lines = [
    "Vantro recovery key",
    "",
    code,
    "",
    "Keep this somewhere safe. Anyone with it can read your messages.",
    "",
  ];
  // The link is never put into the page; it exists only to carry the file name and be clicked.
  const link = document.createElement("a");
  link.href = URL.createObjectURL(new Blob([lines.join("\n")], { type: "text/plain" }));
  link.download = "vantro-recovery-key.txt";
  link.click();
  // The download reads it after the click has returned.
  setTimeout(() => URL.revokeObjectURL(link.href), 1000);
}

interface DeviceSetupScreenProps extends SetupWayProps {
  onSignOut: () => void;
}

/**
 * Chooses between the key backup and the other ways. The check of the backup decides what comes
 * first: its unlock form if there is one, otherwise the phone or the recovery key. A failed check
 * still leaves those two open, next to a button to check again.
 */
export function DeviceSetupScreen({ onSignOut, ...props }: DeviceSetupScreenProps) {
  const text = useText();
  const { email } = props.account;
  const isDesktop = window.vantroDesktop !== undefined;
  const { backup, checkAgain } = useBackupCheck(props.creds);
  // Set when the person leaves the unlock form for the other ways, and unset by the link back. It
  // matters only while a backup exists.
  const [otherWays, setOtherWays] = useState(false);
  // A browser starts on the phone tab. The desktop app starts with null, which shows a button for
  // each way, and its back button returns to that.
  const [way, setWay] = useState<Way | null>(isDesktop ? null : "phone");

  // Whichever way ends first counts, as long as the person hasn't turned to another account.
  const shown = useRef(true);
  useEffect(
    () => () => {
      shown.current = false;
    },
    [],
  );
  // An enrolment can finish after the person has left, since its requests run on. Its device is
  // then dropped here instead of being opened. A ref is read because the function may come from an
  // earlier render.
  const enrolled = async (device: DeviceRecord) => {
    if (shown.current) await props.onEnrolled(device);
  };
  // The wrapped onEnrolled has to come after the spread. In the other order the ways would get the
  // caller's own and skip the check above.
  const setup = { ...props, onEnrolled: enrolled };

  // With a backup and no wish for other ways only the unlock form shows. "missing" and "unknown"
  // both give false and lead to the other ways.
  const unlocking = backup === "exists" && !otherWays;
  // With way still null this picks RecoveryKeyEntry, which doesn't matter: the buttons are
  // rendered then and not WayScreen.
  const WayScreen = way === "phone" ? PhoneLinkScreen : RecoveryKeyEntry;
  return (
    <div className="forms-step device-setup">
      {isDesktop && !unlocking && way !== null && <BackButton onClick={() => setWay(null)} />}
      {isDesktop ? (
        <FormHeading title={text("desktop_setup_title")} sub={email} />
      ) : (
        <FormHeading title={text("setup_title")} sub={text("setup_sub", { email })} />
      )}
      {backup === "checking" ? (
        <p className="setup-checking" role="status">
          {text("setup_checking")}
        </p>
      ) : unlocking ? (
        <KeyUnlockForm {...setup} onSignOut={onSignOut} onRecovery={() => setOtherWays(true)} />
      ) : (
        <>
          {backup === "exists" && <p>{text("setup_other_ways")}</p>}
          {backup === "missing" && <p>{text(isDesktop ? "desktop_setup_keys" : "setup_no_backup")}</p>}
          {backup === "unknown" && (
            <div className="banner warning forms-banner" role="alert">
              <span>{text("setup_check_failed")}</span>
              <button type="button" className="button secondary small" onClick={checkAgain}>
                {text("setup_try_again")}
              </button>
            </div>
          )}
          {way === null ? (
            <WayButtons onChoose={setWay} />
          ) : isDesktop ? (
            <WayScreen {...setup} />
          ) : (
            <WayTabs chosen={way} onChoose={setWay}>
              <WayScreen {...setup} />
            </WayTabs>
          )}
        </>
      )}
      {!unlocking && (
        <div className="forms-links">
          {backup === "exists" && (
            <TextLinkButton label={text("setup_back_to_email")} onClick={() => setOtherWays(false)} />
          )}
          <TextLinkButton label={text("common_use_other_account")} onClick={onSignOut} />
        </div>
      )}
    </div>
  );
}

/** "unknown" when the service couldn't be asked. */
type Backup = "checking" | "exists" | "missing" | "unknown";

/**
 * Asks once on mounting and again after each checkAgain, which only raises the attempt number and
 * so makes the effect run anew.
 */
function useBackupCheck({ accounts }: SetupGrantSession): { backup: Backup; checkAgain: () => void } {
  const [attempt, setAttempt] = useState(0);
  // Remembers which attempt it answers, so that an answer from before can be told from a current
  // one.
  const [answer, setAnswer] = useState<{ attempt: number; backup: Backup } | null>(null);
  useEffect(() => {
    // Belongs to one run of the effect. The cleanup turns it off, so an answer that arrives after
    // a newer attempt or after unmounting is ignored.
    let wanted = true;
    const take = (backup: Backup) => {
      if (wanted) setAnswer({ attempt, backup });
    };
    // The second function takes the failure. It must not count as "missing", which would tell the
    // person that there is no backup.
    accounts.keyBackupStatus().then(
      ({ exists }) => take(exists ? "exists" : "missing"),
      () => take("unknown"),
    );
    return () => {
      wanted = false;
    };
  }, [accounts, attempt]);
  // Attempt 0 ends in "unknown", say, and checkAgain sets 1: the numbers differ, so the same
  // render already gives "checking", without a separate state to reset.
  const backup = answer?.attempt === attempt ? answer.backup : "checking";
  return { backup, checkAgain: () => setAttempt((last) => last + 1) };
}
