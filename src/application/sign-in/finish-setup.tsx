/**
 * The last steps of setting up, in which this computer has to store the new device. The service knows it already and
 * its keys exist only in this page, so a failure loses nothing: it is told in its own words, and the step waits.
 */
import { useState } from "react";
import { useText } from "../../i18n/text";
import { storingErrorText } from "../account/auth-error-text";
import { ErrorBanner, FormHeading, TextLinkButton } from "../ui/forms";
import { RecoveryKeyReveal } from "./device-setup";

/** The problem stays in sight until an attempt succeeds. */
function useAttempts(firstProblem: string | null) {
  const [problem, setProblem] = useState(firstProblem);
  const [busy, setBusy] = useState(false);
  const attempt = async (step: () => Promise<void>) => {
    if (busy) return;
    setBusy(true);
    try {
      await step();
      setProblem(null);
    } catch (error) {
      setProblem(storingErrorText(error));
    } finally {
      setBusy(false);
    }
  };
  return { problem, busy, attempt };
}

interface NewRecoveryKeyProps {
  code: string;
  /** Why the account couldn't be stored; null when it was. */
  storingProblem: string | null;
  onStore: () => Promise<void>;
  onOpen: () => Promise<void>;
}

/** Whatever fails around it, a new account's recovery key is shown: nobody can make it again. */
export function NewRecoveryKey({ code, storingProblem, onStore, onOpen }: NewRecoveryKeyProps) {
  const text = useText();
  const { problem, busy, attempt } = useAttempts(storingProblem);
  const [stored, setStored] = useState(storingProblem === null);

  const store = async () => {
    if (!stored) await onStore();
    setStored(true);
  };
  const open = async () => {
    await store();
    await onOpen();
  };
  return (
    <div className="forms-step">
      <RecoveryKeyReveal code={code} onDone={() => attempt(open)} />
      <ErrorBanner text={problem}>
        {!stored && (
          <button
            type="button"
            className="button secondary small"
            disabled={busy}
            onClick={() => attempt(store)}
          >
            {text("setup_try_again")}
          </button>
        )}
      </ErrorBanner>
    </div>
  );
}

interface SetupFailureProps {
  message: string;
  onTryAgain: () => Promise<void>;
  onStartAgain: () => void;
}

export function SetupFailure({ message, onTryAgain, onStartAgain }: SetupFailureProps) {
  const text = useText();
  const { problem, busy, attempt } = useAttempts(message);
  return (
    <div className="forms-step">
      <FormHeading title="This browser couldn't be set up" />
      <ErrorBanner text={problem} />
      <button type="button" className="button large wide" disabled={busy} onClick={() => attempt(onTryAgain)}>
        {text("setup_try_again")}
      </button>
      <div className="forms-links">
        <TextLinkButton label="Start again" onClick={onStartAgain} />
      </div>
    </div>
  );
}
