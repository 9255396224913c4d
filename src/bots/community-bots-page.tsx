/** The bots of a community. */
import { useServerFeature } from "../application/state/engine-context";
import { PageFrame } from "../application/ui/settings/page-frame";
import type { OrgDetail } from "../community/org-records";
import { OfficialBotsCard } from "./official/official-bots-card";

export default function CommunityBotsPage({ title, detail }: { title: string; detail: OrgDetail }) {
  const hasOfficial = useServerFeature("community-bots");
  return <PageFrame title={title}>{hasOfficial && <OfficialBotsCard detail={detail} />}</PageFrame>;
}
