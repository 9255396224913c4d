/** Who looks at a front page. Public communities show theirs to people who haven't joined yet. */
import { ApiFailure } from "../failure";
import { membershipOf } from "../rights/access";
import { channelsIn } from "../rights/org-members";
import type { ConversationRecord, OrgRecord } from "../rights/records";
import { type Standing, Standings } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";
import { lobbyOf } from "./lobby-records";

export interface Visitor {
  org: OrgRecord;
  userId: string;
  /** Null for who isn't a member. */
  standing: Standing | null;
  canEdit: boolean;
  /** The channels that this person could open. */
  channels: readonly ConversationRecord[];
}

export function visitorOf(service: Service, orgId: string, userId: string): Visitor {
  const org = orgTables(service).orgs.get(orgId);
  const standings = new Standings(service, userId);
  const standing = standings.in(orgId);
  if (!org || !(standing || org.visibility === "public")) {
    throw new ApiFailure(404, "not_found", "That community isn't available to you.");
  }
  const canEdit = standing?.rights.has("workspace.edit") ?? false;
  if (!canEdit && !lobbyOf(service, orgId).settings.enabled) {
    throw new ApiFailure(403, "lobby_closed", "This community doesn't show its lobby at the moment.");
  }
  const channels = channelsIn(service, orgId).filter((channel) => {
    return !channel.archived && standings.sees(channel, membershipOf(service, channel.id, userId));
  });
  return { org, userId, standing, canEdit, channels };
}
