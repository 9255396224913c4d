/** The band over a community's card. */
import type { DiscoverCommunity } from "../../../contract/communities/discovery-records";
import { stringHash } from "../../application/ui/pictures/avatar";
import { usePhotoUrl } from "../../application/ui/pictures/user-photos";
import { makeAccentBannerGradient } from "../../community/look/accent";
import "./community-band.css";

/**
 * Order and length both matter: changing either gives existing communities another gradient.
 */
const GRADIENTS = [
  ["#22d3ee", "#6366f1"],
  ["#8b5cf6", "#ec4899"],
  ["#f97316", "#ec4899"],
  ["#0ea5e9", "#22c55e"],
  ["#6366f1", "#a855f7"],
  ["#14b8a6", "#3b82f6"],
] as const;

/** For who has chosen neither a picture nor a colour; always the same one. */
function communityCardGradient(orgId: string): string {
  // The remainder picks the pair: a hash of 13 gives 13 % 6 = 1, the second one. The fallback
  // covers an index that finds nothing, such as a negative remainder.
  const [from, to] = GRADIENTS[stringHash(orgId) % GRADIENTS.length] ?? GRADIENTS[0];
  return `linear-gradient(120deg, ${from}, ${to})`;
}

type CommunityBandProps = Pick<DiscoverCommunity, "id" | "bannerRev" | "accent">;

/**
 * The picture comes first, then the accent colour, and last the gradient from the id. As long as
 * there is no URL for the picture, one of the other two stands in.
 */
export function CommunityBand({ id, bannerRev, accent }: CommunityBandProps) {
  const url = usePhotoUrl("banner", id, bannerRev);
  if (url) return <span className="community-band" style={{ backgroundImage: `url("${url}")` }} />;
  const backgroundImage = accent ? makeAccentBannerGradient(accent) : communityCardGradient(id);
  return <span className="community-band mixed" style={{ backgroundImage }} />;
}
