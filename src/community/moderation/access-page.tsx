/** Who comes into a community, and how it protects itself. */
import { useAppState, useServerFeature } from "../../application/state/engine-context";
import { PageFrame } from "../../application/ui/settings/page-frame";
import type { OrgDetail } from "../org-records";
import { AccessRulesCard } from "./access-rules-card";
import { JoinQuestionsCard } from "./join-questions-card";
import { SafetySection } from "./safety-section";

export default function AccessPage({ title, detail }: { title: string; detail: OrgDetail }) {
  // Prefers the community in the app state, so a change that arrives there shows in all three
  // cards. The one in detail serves while the state has no entry with this id.
  const org = useAppState(({ orgs }) => orgs.find(({ id }) => id === detail.org.id)) ?? detail.org;
  const hasApplications = useServerFeature("join-applications");
  // Without this right the rules card is still shown, but read-only, whereas the questions card is
  // left out.
  const { canManageOrg } = detail.permissions;
  return (
    <PageFrame title={title}>
      <AccessRulesCard org={org} canEdit={canManageOrg} />
      {hasApplications && canManageOrg && <JoinQuestionsCard org={org} />}
      <SafetySection org={org} permissions={detail.permissions} />
    </PageFrame>
  );
}
