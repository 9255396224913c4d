/** The user's own answers, and for those who run the community the questions themselves. */
import type { OnboardingSettings } from "../../../contract/communities/onboarding-settings";
import { useAppState, useServerFeature } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Card } from "../../application/ui/settings/settings-card";
import type { OrgDetail } from "../../community/org-records";
import { holdsPermission } from "../../community/permissions/access";
import { AfterQuestionsCard } from "./after-questions-card";
import { communityOnboarding } from "./onboarding-api";
import { OnboardingQuestionsDialog } from "./onboarding-questions-dialog";
import { QuestionsForm } from "./questions-form";

/**
 * Everyone gets the card with their own answers, and holders of "workspace.edit" also get the
 * question editor below it; both work from the one settings value loaded here. The card for what
 * comes after the questions stands outside the Loaded block, so it doesn't wait for that value.
 */
export default function OnboardingSettingsPage({ title, detail }: { title: string; detail: OrgDetail }) {
  const { org, permissions } = detail;
  // Asked before the permission is looked at, since a hook has to run on each render. The last
  // card needs both.
  const hasAfter = useServerFeature("community-settings");
  const canEdit = holdsPermission(permissions, "workspace.edit");
  return (
    <PageFrame title={title}>
      <Loaded from={useServedData(communityOnboarding, org.id)}>
        {(settings) => (
          <>
            <OwnAnswers orgId={org.id} settings={settings} />
            {canEdit && <QuestionsForm orgId={org.id} settings={settings} />}
          </>
        )}
      </Loaded>
      {canEdit && hasAfter && <AfterQuestionsCard orgId={org.id} />}
    </PageFrame>
  );
}

function OwnAnswers({ orgId, settings }: { orgId: string; settings: OnboardingSettings }) {
  const dialog = useOwnDialog();
  const isGuest = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId)?.myRole === "GUEST");
  // The two hooks have already run, so returning here keeps their order stable. Guests get no
  // card, and neither does anyone while the questions are switched off.
  if (!settings.enabled || isGuest) return null;
  // Only null means never answered. An empty list counts as answered, so someone who chose nothing
  // is offered to change their answers.
  const hasAnswered = settings.answered !== null;
  // Finishing and closing share one callback, because from the settings being done leads nowhere
  // else.
  const ask = () =>
    dialog.show((onClose) => (
      <OnboardingQuestionsDialog orgId={orgId} settings={settings} onClose={onClose} onDone={onClose} />
    ));
  return (
    <Card
      title="My onboarding answers"
      sub={hasAnswered ? "You answered. Change your answers any time." : "You haven't answered yet."}
      actions={
        <button type="button" className="button secondary small" onClick={ask}>
          {hasAnswered ? "Change my answers" : "Answer"}
        </button>
      }
    >
      {dialog.ui}
    </Card>
  );
}
