/**
 * The last steps of setting up, in which this computer has to store the new device. The service knows it already and
 * its keys exist only in this page, so a failure loses nothing: it is told in its own words, and the step waits.
 */
import { useState } from "react";
import { useText } from "../../../i18n/text";
import { authErrorText } from "../../account/auth-error-text";
import { StepHeading } from "../../account/step-heading";
import { useLeaveGuard } from "../../navigation/page-hold";
import { useAction } from "../../ui/data/action";
import { ErrorBanner, TextLinkButton } from "../../ui/forms/forms";
import { RecoveryKeyReveal } from "../recovery/recovery-key-reveal";

interface NewRecoveryKeyProps {
  code: string;
  hasPassword: boolean;
  /** Why the account couldn't be stored; null when it was. */
  storingProblem: string | null;
  onStore: () => Promise<void>;
  onOpen: () => Promise<void>;
}

/** Whatever fails around it, a new account's recovery key is shown: nobody can make it again. */
export function NewRecoveryKey({ storingProblem, onStore, onOpen, ...key }: NewRecoveryKeyProps) {
  const text = useText();
  const action = useAction(authErrorText);
  const [stored, setStored] = useState(storingProblem === null);
  useLeaveGuard(!stored);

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
      <RecoveryKeyReveal {...key} busy={action.busy} onDone={() => action.run(open)} />
      <ErrorBanner text={action.error ?? (stored ? null : storingProblem)}>
        {!stored && (
          <button
            type="button"
            className="button secondary small"
            disabled={action.busy}
            onClick={() => action.run(store)}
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
  const action = useAction(authErrorText);
  return (
    <div className="forms-step">
      <StepHeading title="This computer couldn't be set up" />
      <ErrorBanner text={action.error ?? message} />
      <button
        type="button"
        className="button large wide"
        disabled={action.busy}
        onClick={() => action.run(onTryAgain)}
      >
        {text("setup_try_again")}
      </button>
      <div className="forms-links">
        <TextLinkButton label="Start again" onClick={onStartAgain} />
      </div>
    </div>
  );
}
