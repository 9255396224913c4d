/** Leaderboards. To who looks at one, only what was said in channels that they could read counts. */
import type { LobbyLeaderboard } from "../../contract/communities/lobby-records";
import { experienceTables } from "../bot-records/experience";
import { mayMeet } from "../people/reach";
import { orgMemberId } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";
import { invitedBy, saidThisWeek } from "./activity";
import { describePeople } from "./people";
import type { Visitor } from "./visitor";

/**
 * Turns counts per person into short leaderboards. `describeBoards` picks the counting function
 * for each board, and `rank` orders its result and keeps those whom the visitor may meet. Counting
 * knows nothing of places, and `rank` nothing of what was counted.
 */
const MOST_RANKED = 5;

const COUNTS: Readonly<
  Record<LobbyLeaderboard, (service: Service, visitor: Visitor) => ReadonlyMap<string, number>>
> = {
  levels: experienced,
  messages_week: writers,
  // Without the right to view members the board stays, but empty.
  invites: (service, { org, standing }) =>
    standing?.rights.has("members.view") ? invitedBy(service, org.id) : new Map(),
};

/** Who isn't a member is told nothing of what members do. */
export function describeBoards(service: Service, visitor: Visitor, boards: readonly LobbyLeaderboard[]) {
  // The check comes before the counting, so for somebody without standing nothing is counted at
  // all.
  return boards.map((board) => ({
    board,
    entries: visitor.standing ? rank(service, visitor, COUNTS[board](service, visitor)) : [],
  }));
}

/**
 * Adds up the channels that this visitor has: 3 messages in one and 4 in another make 7. Two
 * visitors can therefore see different numbers for the same person.
 */
function writers(service: Service, { channels }: Visitor): ReadonlyMap<string, number> {
  const counts = new Map<string, number>();
  for (const [userId, count] of channels.flatMap(({ id }) => [...saidThisWeek(service, id)])) {
    counts.set(userId, (counts.get(userId) ?? 0) + count);
  }
  return counts;
}

/** Some of the first may have left meanwhile. */
function experienced(service: Service, { org, standing }: Visitor): ReadonlyMap<string, number> {
  if (!standing?.rights.has("members.view")) return new Map();
  const { experienceIn } = experienceTables(service);
  // Reads 50 for 5 places, as `rank` still drops those who have left or can't be met.
  const first = experienceIn.list({ orgId: org.id }, { limit: 10 * MOST_RANKED, descending: true });
  return new Map(first.map(({ userId, xp }) => [userId, xp]));
}

function rank(service: Service, { org, userId }: Visitor, counts: ReadonlyMap<string, number>) {
  const { members } = orgTables(service);
  const ranked = [...counts]
    .filter(([id]) => members.get(orgMemberId(org.id, id)) !== undefined)
    .sort(([, one], [, other]) => other - one)
    .map(([id]) => id);
  // Places are given before this filter, so a hidden person keeps theirs: if the second can't be
  // met, the visitor sees 1, 3, 4, 5 and 6.
  const first = ranked.filter((id) => mayMeet(service, userId, id)).slice(0, MOST_RANKED);
  return describePeople(service, first, userId).map((user) => {
    return { rank: ranked.indexOf(user.id) + 1, user, count: counts.get(user.id) ?? 0 };
  });
}
