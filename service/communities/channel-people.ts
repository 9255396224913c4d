/** Adding people to the channels that aren't open to them by themselves, and taking them out. */
import { type Access, membershipOf } from "../conversations/access";
import { announceConversation, announceTo } from "../conversations/announce";
import { letIn } from "../conversations/membership";
import { conversationTables } from "../conversations/tables";
import { ApiFailure } from "../failure";
import type { Service } from "../service";
import { log } from "./activity";
import { demand, Standings } from "./standing";

export function addToChannel(
  service: Service,
  { conversation, standings }: Omit<Access, "member">,
  actorId: string,
  userId: string,
): void {
  demand(standings.at(conversation), "channels.manage", "You can't add people to this channel.");
  if (membershipOf(service, conversation.id, userId)) return;
  if (!new Standings(service, userId).sees(conversation, true)) {
    const message = "That person isn't in the community, or their roles keep them out of this channel.";
    throw new ApiFailure(403, "forbidden", message);
  }
  letIn(service, conversation, userId);
  if (conversation.orgId !== null) {
    log(service, conversation.orgId, actorId, { action: "channel.member.add", target: conversation.id });
  }
  announceConversation(service, conversation.id);
}

export function removeFromChannel(
  service: Service,
  { conversation, standings }: Omit<Access, "member">,
  actorId: string,
  userId: string,
): void {
  if (actorId !== userId) {
    demand(standings.at(conversation), "channels.manage", "You can't remove people from this channel.");
  }
  const { channel, id } = conversation;
  const member = membershipOf(service, id, userId);
  if (!member) return;
  if (channel?.autoJoin && new Standings(service, userId).in(conversation.orgId ?? "")?.role !== "GUEST") {
    throw new ApiFailure(403, "forbidden", "Everybody who may see this channel is in it.");
  }
  conversationTables(service).members.remove(member.id);
  announceTo(service, id, [userId]);
  announceConversation(service, id);
}
