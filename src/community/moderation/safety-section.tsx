/** How a community protects itself. What moderators may do in a hurry comes first. */
import type { Org, OrgSafety } from "../../../contract/communities/community-records";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { PageSection } from "../../application/ui/settings/page-frame";
import { SkeletonRows } from "../../application/ui/skeleton";
import type { OrgDetail } from "../org-records";
import { PauseCards } from "./pause-cards";
import { COMMUNITY_ADMIN_FEATURES, fetchSafety, saveSafety } from "./safety";
import { RaidProtectionCard, WhoCanPostCard } from "./safety-cards";

interface SafetySectionProps {
  org: Org;
  permissions: OrgDetail["permissions"];
}

/**
 * Managing the community or banning is enough to see the section, but only managing lets one edit
 * the settings. The two halves depend on separate features of the service, so either can appear
 * alone.
 */
export function SafetySection({ org, permissions }: SafetySectionProps) {
  const hasSafety = useServerFeature(COMMUNITY_ADMIN_FEATURES.safety);
  const hasPauses = useServerFeature("security-actions");
  const isFor = permissions.canManageOrg || permissions.canBan;
  // Stands below both feature hooks because React needs the same hooks to run on every render.
  if (!isFor || !(hasSafety || hasPauses)) return null;
  return (
    <PageSection title="Safety">
      {hasSafety && <SafetyCards org={org} canEdit={permissions.canManageOrg} />}
      {hasPauses && <PauseCards org={org} />}
    </PageSection>
  );
}

/** The community's own record carries the settings; older services are asked for them. */
function SafetyCards({ org, canEdit }: { org: Org; canEdit: boolean }) {
  const engine = useEngine();
  // Among the dependencies of the loader, so a record that gains or loses its settings runs it
  // again. With settings in the record it answers null and asks the service nothing.
  const isKnown = org.safety !== null;
  const loaded = useOnlineData(
    async () => (isKnown ? null : fetchSafety(engine, org.id)),
    [engine, org.id, isKnown],
  );
  // The record wins wherever it has settings; what was fetched counts only without them.
  const safety = org.safety ?? loaded.data;
  // With neither source there is nothing to edit yet, so the error or the placeholder rows stand
  // in for both cards.
  if (!safety) return loaded.error ? <ErrorBanner text={loaded.error} /> : <SkeletonRows count={3} />;
  // Putting the answer into the loaded data is what updates the cards when the record has no
  // settings. When it has them, the cards follow the record, which saveSafety has refreshed by
  // then.
  const save = async (changes: Partial<OrgSafety>) =>
    loaded.replace(await saveSafety(engine, org.id, changes));
  return (
    <>
      <RaidProtectionCard org={org} safety={safety} save={save} canEdit={canEdit} />
      {canEdit && <WhoCanPostCard safety={safety} save={save} />}
    </>
  );
}
