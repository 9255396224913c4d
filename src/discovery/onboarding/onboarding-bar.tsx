/*
 * Draws a note with a button that starts a community's onboarding in a dialog of its own.
 */
import { ListChecks } from "lucide-react";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { ClosedNote } from "../../conversation/composer/closed-note";
import { useText } from "../../i18n/text";

/**
 * Imported dynamically, so the runner's code stays out of the bar's own bundle.
 */
const OnboardingRunner = lazyDialog(() => import("./onboarding-runner"));

export function OnboardingBar({ orgId }: { orgId: string }) {
  const text = useText();
  const dialog = useOwnDialog();
  // The runner gets the dialog's own `onClose` and so decides itself when it is finished.
  const start = () => dialog.show((onClose) => <OnboardingRunner orgId={orgId} onClose={onClose} />);
  return (
    <ClosedNote Icon={ListChecks} text={text("onboarding_bar")}>
      <button type="button" className="button small" onClick={start}>
        {text("onboarding_finish")}
      </button>
      {dialog.ui}
    </ClosedNote>
  );
}
