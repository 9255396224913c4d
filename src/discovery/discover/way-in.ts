/** How somebody gets from outside into a community that they look at. */
import type { CommunityPreview } from "../../../contract/communities/discovery-records";
import { isActiveUntil } from "../../community/moderation/safety";

export type WayIn = "banned" | "open" | "paused" | "waiting" | "apply" | "join" | "invitation";

/** The first that applies. A pause that has ended is none. */
export function wayInto({ community, joined, banned, application }: CommunityPreview, now: number): WayIn {
  if (banned) return "banned";
  if (joined) return "open";
  if (isActiveUntil(community.invitesPausedUntil, now)) return "paused";
  if (application?.status === "pending") return "waiting";
  if (community.joinQuestions) return "apply";
  return community.joinPolicy === "open" ? "join" : "invitation";
}
