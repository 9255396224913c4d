/** The bots of a community: the service's own, and those that people have made. */
import { Smile } from "lucide-react";
import { useServerFeature } from "../application/state/engine-context";
import { PageFrame } from "../application/ui/settings/page-frame";
import { Setting } from "../application/ui/settings/setting";
import { Card } from "../application/ui/settings/settings-card";
import type { OrgDetail } from "../community/org-records";
import { CommunityBots } from "./directory/community-bots";
import { OfficialBotsCard } from "./official/official-bots-card";

/**
 * Nothing here loads data itself: each card stands behind a server feature and gets the community
 * through detail where it needs it. With none of the three features on, the page is the frame and
 * its title alone.
 */
export default function CommunityBotsPage({ title, detail }: { title: string; detail: OrgDetail }) {
  const hasOfficial = useServerFeature("community-bots");
  const hasOthers = useServerFeature("bots");
  // Has no effect by itself. The card about reaction roles also asks for hasOfficial, so with
  // "reaction-roles" on and "community-bots" off it stays away.
  const hasReactionRoles = useServerFeature("reaction-roles");
  return (
    <PageFrame title={title}>
      {hasOfficial && <OfficialBotsCard detail={detail} />}
      {hasOthers && <CommunityBots detail={detail} />}
      {hasOfficial && hasReactionRoles && (
        <Card title="Also built in">
          <Setting
            icon={<Smile size={20} aria-hidden />}
            title="Reaction roles"
            hint="Right-click a message and pick Reaction roles… to give a role to everyone who reacts with an emoji."
          />
        </Card>
      )}
    </PageFrame>
  );
}
