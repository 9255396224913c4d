/**
 * Lets people into the channels that are for them, and out of those that aren't any more. Where that means thousands, they
 * come and go once others have been served; what they may see is decided by then.
 */
import { setTimeout as rest } from "node:timers/promises";
import { announceTo } from "../conversations/announce";
import { conversationTables, lastTime } from "../conversations/tables";
import { notedWork } from "../in-pieces";
import { letInBy, memberId } from "../rights/access";
import { announceOrg, channelsIn } from "../rights/org-members";
import type { ConversationRecord, OrgRecord } from "../rights/records";
import { orgMemberId, type Standing } from "../rights/standing";
import { orgTables } from "../rights/tables";
import { type UnsettledRecord, unsettledTable } from "../rights/unsettled";
import { standingsOf, viewerIn } from "../rights/viewers";
import type { Service } from "../service";

/** So many looks at somebody in a channel take a few hundredths of a second. */
const MOST_AT_ONCE = 2000;
const LOOK_AGAIN_MS = 20;
const PIECE = 50;

/**
 * Gives the people who have lost a channel. Where there are thousands to look at, they are added by and by: wait for
 * `allLost`. Without names, it looks at everybody.
 */
export function syncChannels(
  service: Service,
  org: OrgRecord,
  userIds?: readonly string[],
  channels = channelsIn(service, org.id),
): ReadonlySet<string> {
  const { members, membersOf } = orgTables(service);
  const lost = new Set<string>();
  const count = userIds?.length ?? membersOf.count({ orgId: org.id });
  if (count * channels.length > MOST_AT_ONCE) {
    settleLater(service, org, channels, lost);
    return lost;
  }
  const records = userIds
    ? userIds.flatMap((userId) => members.get(orgMemberId(org.id, userId)) ?? [])
    : membersOf.list({ orgId: org.id });
  const standings = standingsOf(service, org, records);
  for (const channel of channels) {
    const decided = decidedNow(service, channel);
    for (const userId of syncChannel(service, channel, standings, decided)) lost.add(userId);
  }
  return lost;
}

/** What was said since an earlier change that isn't carried out yet stays unread. */
function decidedNow(service: Service, { id }: ConversationRecord) {
  const earlier = unsettledTable(service).get(id);
  return { since: lastTime(service, id), unreadSince: earlier?.unreadSince ?? earlier?.since };
}

/** Who loses a channel, by its id, for all who wait until it is known. */
const losses = new WeakMap<Service, Map<string, readonly Set<string>[]>>();

/** Resolves when those who have `lost` a channel by a change are all known. */
export async function allLost(service: Service, lost: ReadonlySet<string>): Promise<void> {
  const isLooking = () =>
    [...(losses.get(service)?.values() ?? [])].some((all) => all.some((known) => known === lost));
  if (!isLooking()) return;
  let isOver = false;
  // It may break off.
  void settling.goOn(service).then(() => {
    isOver = true;
  });
  while (isLooking() && !isOver) await rest(LOOK_AGAIN_MS);
}

function settleLater(
  service: Service,
  org: OrgRecord,
  channels: readonly ConversationRecord[],
  lost: Set<string>,
): void {
  const known = losses.get(service) ?? new Map<string, readonly Set<string>[]>();
  losses.set(service, known);
  for (const channel of channels) {
    const { id } = channel;
    known.set(id, [...(known.get(id) ?? []), lost]);
    settling.begin(service, { id, orgId: org.id, ...decidedNow(service, channel) }, 0);
  }
}

export const settling = notedWork("Letting people in and out", unsettledTable, (service, decided) => {
  const { id, orgId, after } = decided;
  const unsettled = unsettledTable(service);
  const conversation = conversationTables(service).conversations.get(id);
  const org = orgTables(service).orgs.get(orgId);
  const page = org ? orgTables(service).membersOf.list({ orgId }, { after, limit: PIECE }) : [];
  const standings = org ? standingsOf(service, org, page) : [];
  const lost = conversation ? syncChannel(service, conversation, standings, decided) : [];
  const known = losses.get(service);
  for (const all of known?.get(id) ?? []) for (const userId of lost) all.add(userId);
  const last = page.at(-1);
  if (conversation && last && page.length === PIECE) {
    const { role, joinedAt } = last;
    unsettled.put({ ...decided, after: { role, joinedAt, id: last.id } });
    return true;
  }
  known?.delete(id);
  // The pages have asked when it was decided, and for many that was too early.
  if (!unsettled.find((other) => other.orgId === orgId && other.id !== id)) announceOrg(service, orgId);
  return false;
});

function syncChannel(
  service: Service,
  conversation: ConversationRecord,
  standings: readonly Standing[],
  decided: Pick<UnsettledRecord, "since" | "unreadSince">,
): string[] {
  const { channel, id } = conversation;
  if (!channel) return [];
  const { members, membersOf } = conversationTables(service);
  // A few people are found faster one by one than among thousands.
  const areMany = standings.length > PIECE && standings.length * 5 > membersOf.count({ conversationId: id });
  const inside = areMany ? membersOf.list({ conversationId: id }) : null;
  const everybody = inside && new Map(inside.map((member) => [member.userId, member]));
  const isSeenBy = viewerIn(service, channel);
  const lost = standings.filter((standing) => {
    const { userId } = standing;
    const member = everybody ? everybody.get(userId) : members.get(memberId(id, userId));
    const isSeen = isSeenBy(standing, member);
    if (isSeen && !member && channel.autoJoin) letInBy(service, decided, conversation, userId);
    return member && !isSeen;
  });
  const userIds = lost.map(({ userId }) => userId);
  for (const userId of userIds) members.remove(memberId(id, userId));
  if (userIds.length > 0) announceTo(service, id, userIds);
  return userIds;
}
