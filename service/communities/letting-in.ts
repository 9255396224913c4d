/**
 * Lets people into the channels that are for them, and out of those that aren't any more. Where that means thousands, they
 * come and go once others have been served; what they may see is decided by then.
 */
import { announceTo } from "../conversations/announce";
import { conversationTables, lastTime } from "../conversations/tables";
import { notedWork } from "../in-pieces";
import { letInBy, memberId } from "../rights/access";
import { announceOrg, channelsIn } from "../rights/org-members";
import type { ConversationRecord, OrgMemberRecord, OrgRecord } from "../rights/records";
import { orgMemberId, type Standing } from "../rights/standing";
import { orgTables } from "../rights/tables";
import { type UnsettledRecord, unsettledTable } from "../rights/unsettled";
import { standingsOf, viewerIn } from "../rights/viewers";
import type { Service } from "../service";
import { inTurns } from "../turns";

/** So many looks at somebody in a channel take a few hundredths of a second. */
const MOST_AT_ONCE = 2000;
const PIECE = 50;

/** To be counted at once: they are on their way out. */
type People = Iterable<string> | AsyncIterable<string>;

/** Gives the people who lose a channel. Without names, it looks at everybody. */
export function syncChannels(
  service: Service,
  org: OrgRecord,
  userIds?: readonly string[],
  channels = channelsIn(service, org.id),
): People {
  const { members, membersOf } = orgTables(service);
  const count = userIds?.length ?? membersOf.count({ orgId: org.id });
  if (count * channels.length > MOST_AT_ONCE) {
    for (const channel of channels) {
      settling.begin(service, { id: channel.id, orgId: org.id, ...decidedNow(service, channel) }, 0);
    }
    return leaving(service, org, channels);
  }
  const records = userIds
    ? userIds.flatMap((userId) => members.get(orgMemberId(org.id, userId)) ?? [])
    : membersOf.list({ orgId: org.id });
  const standings = standingsOf(service, org, records);
  const lost = new Set<string>();
  for (const channel of channels) {
    const decided = decidedNow(service, channel);
    for (const userId of syncChannel(service, channel, standings, decided)) lost.add(userId);
  }
  return lost;
}

export async function countOthers(people: People, ownId: string): Promise<number> {
  let count = 0;
  for await (const userId of people) if (userId !== ownId) count += 1;
  return count;
}

/** They go in the same order, but more slowly: nobody has gone before they are looked at here. */
async function* leaving(
  service: Service,
  org: OrgRecord,
  channels: readonly ConversationRecord[],
): AsyncGenerator<string> {
  const { members } = conversationTables(service);
  const viewers = channels.flatMap(({ id, channel }) =>
    channel ? [{ id, isSeenBy: viewerIn(service, channel) }] : [],
  );
  for await (const page of inTurns(pagesOf(service, org))) {
    for (const standing of standingsOf(service, org, page)) {
      const isLeaving = viewers.some(({ id, isSeenBy }) => {
        const member = members.get(memberId(id, standing.userId));
        return member && !isSeenBy(standing, member);
      });
      if (isLeaving) yield standing.userId;
    }
  }
}

function* pagesOf(service: Service, { id: orgId }: OrgRecord): Generator<OrgMemberRecord[]> {
  const { membersOf } = orgTables(service);
  let page = membersOf.list({ orgId }, { limit: PIECE });
  while (page.length > 0) {
    yield page;
    page = membersOf.list({ orgId }, { after: page.at(-1), limit: PIECE });
  }
}

/** What was said since an earlier change that isn't carried out yet stays unread. */
function decidedNow(service: Service, { id }: ConversationRecord) {
  const earlier = unsettledTable(service).get(id);
  return { since: lastTime(service, id), unreadSince: earlier?.unreadSince ?? earlier?.since };
}

export const settling = notedWork("Letting people in and out", unsettledTable, (service, decided) => {
  const { id, orgId, after } = decided;
  const unsettled = unsettledTable(service);
  const conversation = conversationTables(service).conversations.get(id);
  const org = orgTables(service).orgs.get(orgId);
  const page = org ? orgTables(service).membersOf.list({ orgId }, { after, limit: PIECE }) : [];
  const standings = org ? standingsOf(service, org, page) : [];
  if (conversation) syncChannel(service, conversation, standings, decided);
  const last = page.at(-1);
  if (conversation && last && page.length === PIECE) {
    const { role, joinedAt } = last;
    unsettled.put({ ...decided, after: { role, joinedAt, id: last.id } });
    return true;
  }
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
