import { ListChecks } from "lucide-react";
import type { Org } from "../../../contract/communities/community-records";
import { useServerFeature } from "../../application/state/engine-context";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import type { ShowDialog } from "../../application/ui/dialogs/own-dialog";
import type { MenuGroup } from "../../application/ui/menus/menu";

const OnboardingRunner = lazyDialog(() => import("../../discovery/onboarding/onboarding-runner"));

/** Guests aren't asked. */
export function useOnboardingEntries(
  { id, onboarding, onboardingDone, myRole }: Org,
  show: ShowDialog,
): MenuGroup {
  const isOffered = useServerFeature("community-settings");
  const begin = () => show((onClose) => <OnboardingRunner orgId={id} onClose={onClose} />);
  return [
    isOffered &&
      onboarding &&
      myRole !== "GUEST" && {
        label: onboardingDone ? "Redo onboarding" : "Finish onboarding",
        icon: ListChecks,
        onSelect: begin,
      },
  ];
}
