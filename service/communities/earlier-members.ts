/**
 * What earlier versions didn't keep of members. Why somebody was in a channel: whoever had lost the reason stayed. The log and
 * the tickets still know who was added by name; everybody else is there by their rights, or leaves. Who has accepted that
 * somebody writes to them. Who is a program. From whom a role was taken by hand. And whom rules let into channels for longer
 * than there was a reason.
 */
import { memberOfSubject } from "../../contract/communities/rule-subjects";
import { ticketTables } from "../bot-records/tickets";
import { conversationTables, saidAt } from "../conversations/tables";
import { channelsIn, endRules } from "../rights/org-members";
import type { ActivityRecord, ConversationRecord, MemberRecord, OrgRecord, WayIn } from "../rights/records";
import { orgMemberId } from "../rights/standing";
import { orgTables } from "../rights/tables";
import { noteGiven, noteTaken } from "../rights/taken-roles";
import type { Service } from "../service";
import { syncChannels } from "./letting-in";

export function explainEarlierMembers(service: Service): void {
  const { store } = service;
  const forms = store.table<{ id: string }>("member_forms");
  const once = (id: string, work: () => void) => {
    if (forms.get(id)) return;
    store.together(() => {
      work();
      forms.put({ id });
    });
  };
  once("way-in", () => {
    for (const org of orgTables(service).orgs.filter(() => true)) explainIn(service, org);
  });
  once("joined", () => {
    for (const org of orgTables(service).orgs.filter(() => true)) markJoined(service, org);
    for (const { id } of service.users.filter(() => true)) markTalking(service, id);
  });
  once("accepted", () => {
    for (const { id } of service.users.filter(() => true)) markAccepting(service, id);
  });
  once("bots", () => {
    for (const { id: userId } of service.users.filter(({ isBot }) => isBot === true))
      markBot(service, userId);
  });
  once("taken-roles", () => {
    for (const { id } of orgTables(service).orgs.filter(() => true)) learnTakenRoles(service, id);
  });
  once("named-rules", () => {
    for (const org of orgTables(service).orgs.filter(() => true)) endOutlivedRules(service, org);
  });
}

/** Into a channel that isn't for everybody by itself, people only came by their own choice. */
function markJoined(service: Service, { id: orgId }: OrgRecord): void {
  const { members, membersOf } = conversationTables(service);
  for (const { id: conversationId, channel } of channelsIn(service, orgId)) {
    if (channel?.autoJoin) continue;
    for (const { id, wayIn } of membersOf.list({ conversationId })) {
      if (!wayIn) members.update(id, { wayIn: "joined" });
    }
  }
}

/** Outside of communities, whoever leads a group or has said something has chosen to be there. */
function markTalking(service: Service, userId: string): void {
  const { members, placesOf, historyOfSender } = conversationTables(service);
  const places = (["DM", "GROUP"] as const).flatMap((type) => placesOf.list({ userId, type }));
  for (const { id, conversationId, role, wayIn } of places) {
    if (wayIn) continue;
    const own = { conversationId, onlyFor: null, senderUserId: userId };
    const takesPart = role === "ADMIN" || historyOfSender.list(own, { limit: 1 }).length > 0;
    if (takesPart) members.update(id, { wayIn: "joined" });
  }
}

/** Direct conversations change with the first word in them, and after it only by a request that is accepted. */
function markAccepting(service: Service, userId: string): void {
  const { conversations, history, members, placesOf } = conversationTables(service);
  for (const { id, conversationId, wayIn } of placesOf.list({ userId, type: "DM" })) {
    const talk = wayIn ? undefined : conversations.get(conversationId);
    if (!talk || talk.request || talk.openedBy) continue;
    const [first] = history.list({ conversationId, onlyFor: null }, { limit: 1 });
    if (first && talk.updatedAt > saidAt(first)) members.update(id, { wayIn: "joined" });
  }
}

/** Those of people who had left, and what managers had kept for themselves when they closed a channel. */
function endOutlivedRules(service: Service, org: OrgRecord): void {
  const { categories, members } = orgTables(service);
  endRules(service, org.id, (userId) => members.get(orgMemberId(org.id, userId)) === undefined);
  const channels = channelsIn(service, org.id).flatMap(({ channel }) => channel ?? []);
  const rules = [...categories.listBy("orgId", org.id), ...channels].flatMap(({ overwrites }) => overwrites);
  const keepers = rules.flatMap(({ subject, kept }) => (kept && memberOfSubject(subject)) || []);
  syncChannels(service, org, [...new Set(keepers)]);
}

/** The log names roles as they were called. */
function learnTakenRoles(service: Service, orgId: string): void {
  const { activityOfKind, roles, holders } = orgTables(service);
  const known = roles.listBy("orgId", orgId);
  for (const { action, target, detail } of activityOfKind.list({ orgId, subject: "role" })) {
    const role = known.find(({ name }) => name === detail);
    if (!role || target === null || !service.users.get(target)) continue;
    const isHeld = holders.get(`${role.id}:${target}`) !== undefined;
    if (action === "role.unassign" && !isHeld) noteTaken(service, role, target);
    if (action === "role.assign") noteGiven(service, role.id, target);
  }
}

function markBot(service: Service, userId: string): void {
  const { members, orgsOf } = orgTables(service);
  for (const { id } of orgsOf.list({ userId })) members.update(id, { isBot: true });
}

function explainIn(service: Service, org: OrgRecord): void {
  const { activityOfKind, membersOf } = orgTables(service);
  const tables = conversationTables(service);
  const channels = channelsIn(service, org.id);
  const lines = new Map<string | null, ActivityRecord[]>();
  for (const line of activityOfKind.list({ orgId: org.id, subject: "channel" })) {
    const known = lines.get(line.target);
    if (known) known.push(line);
    else lines.set(line.target, [line]);
  }
  for (const channel of channels) {
    const about = lines.get(channel.id) ?? [];
    for (const member of tables.membersOf.list({ conversationId: channel.id })) {
      const wayIn = wayOf(service, channel, member, about);
      if (wayIn) tables.members.update(member.id, { wayIn });
    }
  }
  const closed = channels.filter(({ channel }) => channel?.kind === "PRIVATE");
  syncChannels(service, org, undefined, closed);
  const guests = membersOf.list({ orgId: org.id, role: "GUEST" }).map(({ userId }) => userId);
  syncChannels(service, org, guests);
}

function wayOf(
  service: Service,
  { id, channel }: ConversationRecord,
  { userId, role, joinedAt }: MemberRecord,
  lines: readonly ActivityRecord[],
): WayIn | undefined {
  const isAdded = lines.some(
    ({ action, personId }) => action === "channel.member.add" && personId === userId,
  );
  if (role === "ADMIN" || isAdded) return "added";
  if (ticketTables(service).tickets.get(id)) return "helping";
  // Whoever was in a channel when it became private stayed in it. Lines about its rules name it with a "#".
  const isKept = lines.some(
    ({ action, detail, at }) => action === "channel.access" && !detail?.startsWith("#") && at >= joinedAt,
  );
  return channel?.kind === "PRIVATE" && isKept ? "added" : undefined;
}
