import { ListChecks } from "lucide-react";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { ClosedNote } from "../../conversation/composer/closed-note";

const OnboardingRunner = lazyDialog(() => import("./onboarding-runner"));

export function OnboardingBar({ orgId }: { orgId: string }) {
  const dialog = useOwnDialog();
  const start = () => dialog.show((onClose) => <OnboardingRunner orgId={orgId} onClose={onClose} />);
  return (
    <ClosedNote
      Icon={ListChecks}
      text="Finish this community's onboarding to start chatting. You can read everything meanwhile."
    >
      <button type="button" className="button small" onClick={start}>
        Finish onboarding
      </button>
      {dialog.ui}
    </ClosedNote>
  );
}
