/** Adding people to the channels that aren't open to them by themselves, and taking them out. */
import { announceConversation, announceTo } from "../conversations/announce";
import { letIn } from "../conversations/membership";
import { conversationTables } from "../conversations/tables";
import { ApiFailure } from "../failure";
import { mayReach } from "../people/reach";
import { type Access, membershipOf } from "../rights/access";
import { log } from "../rights/activity-log";
import { checkAnswers } from "../rights/rank";
import type { ConversationRecord } from "../rights/records";
import { demand, Standings } from "../rights/standing";
import type { Service } from "../service";

export function addToChannel(
  service: Service,
  { conversation, standings }: Omit<Access, "member">,
  actorId: string,
  userId: string,
): void {
  demand(standings.at(conversation), "channels.manage", "You can't add people to this channel.");
  const member = membershipOf(service, conversation.id, userId);
  if (member?.wayIn === "added") return;
  const wayIn = "added";
  if (!new Standings(service, userId).sees(conversation, { wayIn }) || !mayReach(service, actorId, userId)) {
    const message = "That person isn't in the community, or their roles keep them out of this channel.";
    throw new ApiFailure(403, "forbidden", message);
  }
  service.store.together(() => {
    // Whoever is there by their roles stays from now on, whatever becomes of these.
    if (member) conversationTables(service).members.update(member.id, { wayIn });
    else letIn(service, conversation, userId, { wayIn });
    note(service, conversation, actorId, "channel.member.add", userId);
  });
  announceConversation(service, conversation.id);
}

function note(
  service: Service,
  { id, orgId, name }: ConversationRecord,
  actorId: string,
  action: string,
  personId: string,
): void {
  if (orgId !== null) log(service, orgId, actorId, { action, target: id, detail: `#${name}`, personId });
}

export function removeFromChannel(
  service: Service,
  { conversation, standings }: Omit<Access, "member">,
  actorId: string,
  userId: string,
): void {
  if (actorId !== userId) {
    demand(standings.at(conversation), "channels.manage", "You can't remove people from this channel.");
    const actor = standings.in(conversation.orgId ?? "");
    if (actor) checkAnswers(service, actor, userId);
  }
  const { channel, id } = conversation;
  const member = membershipOf(service, id, userId);
  if (!member) return;
  if (channel?.autoJoin && new Standings(service, userId).in(conversation.orgId ?? "")?.role !== "GUEST") {
    throw new ApiFailure(403, "forbidden", "Everybody who may see this channel is in it.");
  }
  service.store.together(() => {
    conversationTables(service).members.remove(member.id);
    if (actorId !== userId) note(service, conversation, actorId, "channel.member.remove", userId);
  });
  announceTo(service, id, [userId]);
  announceConversation(service, id);
}
