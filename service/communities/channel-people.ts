/** Adding people to the channels that aren't open to them by themselves, and taking them out. */
import { isDeepStrictEqual } from "node:util";
import { memberSubject } from "../../contract/communities/rule-subjects";
import { announceConversation, announceTo } from "../conversations/announce";
import { letIn } from "../conversations/membership";
import { conversationTables } from "../conversations/tables";
import { ApiFailure } from "../failure";
import { mayReach } from "../people/reach";
import { type Access, membershipOf } from "../rights/access";
import { log } from "../rights/activity-log";
import type { Capability } from "../rights/capabilities";
import { channelWithout } from "../rights/named-rules";
import { isOpenToMember } from "../rights/open-channels";
import { checkAnswers } from "../rights/rank";
import type { ChannelSettings, ConversationRecord } from "../rights/records";
import { demand, inheritedBy, Standings } from "../rights/standing";
import { orgTables } from "../rights/tables";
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
  const { channel, id, orgId } = conversation;
  const standing = new Standings(service, userId).in(orgId ?? "");
  if (!channel || !standing) return;
  const isOpen = isOpenToMember(service, standing, channel);
  // Whoever leaves a channel to which they can come back stays who they are there.
  const left = isOpen && actorId === userId ? channel : withoutPerson(service, channel, userId, isOpen);
  const member = membershipOf(service, id, userId);
  if (!member && isDeepStrictEqual(left, channel)) return;
  if (channel.autoJoin && isOpen) {
    throw new ApiFailure(403, "forbidden", "Everybody who may see this channel is in it.");
  }
  const { conversations, members } = conversationTables(service);
  service.store.together(() => {
    if (member) members.remove(member.id);
    conversations.update(id, { channel: left });
    if (actorId !== userId) note(service, conversation, actorId, "channel.member.remove", userId);
  });
  announceTo(service, id, [userId]);
  announceConversation(service, id);
}

/** What the category allows somebody is theirs in its other channels still: here it ends by a rule of the channel. */
function withoutPerson(
  service: Service,
  channel: ChannelSettings,
  userId: string,
  isOpen: boolean,
): ChannelSettings {
  const left = channelWithout(channel, (id) => id === userId);
  const subject = memberSubject(userId);
  const isNamed = inheritedBy(orgTables(service), channel).some(
    (rule) => rule.subject === subject && rule.allow.includes("channels.view"),
  );
  if (isOpen || !isNamed) return left;
  const own = left.overwrites.find((rule) => rule.subject === subject);
  const deny = new Set<Capability>([...(own?.deny ?? []), "channels.view"]);
  const others = left.overwrites.filter((rule) => rule !== own);
  return { ...left, overwrites: [...others, { subject, allow: [], deny: [...deny] }] };
}
