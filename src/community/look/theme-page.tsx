/** A community's own look, for everybody in it. */
import { useServerFeature } from "../../application/state/engine-context";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { COMMUNITY_ADMIN_FEATURES } from "../moderation/safety";
import type { OrgDetail } from "../org-records";
import { useNewestOrg } from "../settings/newest-org";
import { AppearanceCard } from "./appearance-card";
import { TintCard } from "./tint-card";

export default function ThemePage({ title, detail }: { title: string; detail: OrgDetail }) {
  // The org may be newer than the detail it came with, but the permissions below are still read
  // from the detail.
  const org = useNewestOrg(detail.org);
  const hasTint = useServerFeature(COMMUNITY_ADMIN_FEATURES.settings);
  // Without this right the appearance card still shows, but can't be edited. The tint card is left
  // out altogether, and also when the server lacks the feature.
  const { canManageOrg } = detail.permissions;
  return (
    <PageFrame title={title}>
      <AppearanceCard org={org} canEdit={canManageOrg} />
      {hasTint && canManageOrg && <TintCard org={org} />}
    </PageFrame>
  );
}
