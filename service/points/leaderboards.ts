/** Who has done the most of something. Each viewer has their own boards, made of what and whom they may see. */
import type { UserRecord } from "../accounts/records";
import { signedInUser } from "../accounts/sessions";
import { cachedByUser } from "../cached-by-user";
import { ApiFailure } from "../failure";
import { saidThisWeek } from "../lobby/activity";
import { blockedBy, blockersOf } from "../people/block-records";
import { contactsOf } from "../people/contacts";
import { describePerson } from "../people/describe";
import { profileOf } from "../people/records";
import { membershipOf } from "../rights/access";
import { channelsIn } from "../rights/org-members";
import { orgMemberId, Standings } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { minutesOf, staysThisWeek } from "./voice-time";
import { type WalletRecord, walletTables } from "./wallets";

/**
 * Shortens the list of entries and nothing else: `total` and the viewer's own place come from the
 * full ranking.
 */
const MOST_SHOWN = 100;
/**
 * Lower levels are scored 0, which `rank` leaves out, so people who never levelled up don't fill
 * the board.
 */
const FIRST_RANKED_LEVEL = 2;

/**
 * Raw scores by user id. They may still hold zeros, bots and people who don't want to be listed;
 * `rank` sorts those out.
 */
type Scores = ReadonlyMap<string, number>;

interface Board {
  period: "week" | "all";
  scope: "visible_communities" | "vantro";
  count(service: Service, viewerId: string): Scores;
}

/**
 * The keys are what callers may pass as `metric`. With a Map, a word like "constructor" finds
 * nothing, where a plain object would answer with something inherited.
 */
const BOARDS = new Map<string, Board>([
  ["level", everybodys(({ level }) => (level >= FIRST_RANKED_LEVEL ? level : 0))],
  ["embers", everybodys(({ earned }) => earned)],
  ["invites", everybodys(({ invited }) => invited)],
  ["messages", ofCommunities(countMessages)],
  ["voice", ofCommunities(countMinutes)],
]);

/**
 * Scores come from the wallets of the whole service and don't depend on the viewer, so `count`
 * leaves out its second parameter.
 */
function everybodys(read: (wallet: WalletRecord) => number): Board {
  const count = (service: Service) =>
    new Map(
      walletTables(service)
        .wallets.filter(() => true)
        .map((wallet) => [wallet.id, read(wallet)]),
    );
  return { period: "all", scope: "vantro", count };
}

/**
 * Adds the labels only. The given `count` has to keep to this week and to the viewer's communities
 * itself.
 */
function ofCommunities(count: Board["count"]): Board {
  return { period: "week", scope: "visible_communities", count };
}

interface Place {
  conversationId: string;
  /** Whoever has left the community isn't held up to those who stayed. */
  isMember: (userId: string) => boolean;
}

/** The channels that somebody can open. */
function placesOf(service: Service, viewerId: string): Place[] {
  const { members, orgsOf } = orgTables(service);
  const standings = new Standings(service, viewerId);
  return orgsOf.list({ userId: viewerId }).flatMap(({ orgId }) => {
    // Made once for each community and handed to its channels, so that they share one check of who
    // still belongs there.
    const isMember = cachedByUser((userId) => members.get(orgMemberId(orgId, userId)) !== undefined);
    return channelsIn(service, orgId)
      .filter((channel) => standings.sees(channel, membershipOf(service, channel.id, viewerId)))
      .map(({ id: conversationId }) => ({ conversationId, isMember }));
  });
}

/**
 * Adds up what each person said over the channels that the viewer can open: one message in one
 * channel and two in another make 3. Two viewers can therefore get different scores for the same
 * person.
 */
function countMessages(service: Service, viewerId: string): Scores {
  const counts = new Map<string, number>();
  for (const { conversationId, isMember } of placesOf(service, viewerId)) {
    for (const [userId, count] of saidThisWeek(service, conversationId)) {
      if (isMember(userId)) counts.set(userId, (counts.get(userId) ?? 0) + count);
    }
  }
  return counts;
}

function countMinutes(service: Service, viewerId: string): Scores {
  // The stays of all channels are gathered before they are turned into minutes, so `minutesOf`
  // sees what one person did in several channels together.
  const stays = placesOf(service, viewerId).flatMap(({ conversationId, isMember }) =>
    staysThisWeek(service, conversationId).filter(({ userId }) => isMember(userId)),
  );
  return minutesOf(service, stays);
}

export function leaderboardRoutes(service: Service): Routes {
  return {
    "GET /v2/leaderboards": (call) => {
      const { user: viewer } = signedInUser(service, call);
      // A missing metric becomes an empty text, which is no key of `BOARDS`, and is refused like
      // an unknown one.
      const metric = call.url.searchParams.get("metric") ?? "";
      const board = BOARDS.get(metric);
      if (!board) throw new ApiFailure(400, "invalid_request", "There is no such leaderboard.");
      const ranked = rank(service, viewer.id, board.count(service, viewer.id));
      // Taken out after ranking, whichever of the two did the blocking, so that the others keep
      // their ranks: 1, 1, 1, 4 without one of the first is 1, 1, 4. `total` still counts those
      // who are hidden.
      const apart = new Set([...blockedBy(service, viewer.id), ...blockersOf(service, viewer.id)]);
      const shown = ranked.filter(({ user }) => !apart.has(user.id)).slice(0, MOST_SHOWN);
      // Looked up in the full ranking, so that somebody at place 250 still learns their place. It
      // is missing for viewers without a score and for those who aren't listed.
      const own = ranked.find(({ user }) => user.id === viewer.id);
      const describe = ({ user, ...place }: Ranked) => {
        return { ...place, user: describeRanked(service, user, viewer.id) };
      };
      return {
        metric,
        period: board.period,
        scope: board.scope,
        generatedAt: service.now(),
        total: ranked.length,
        entries: shown.map(describe),
        me: own ? describe(own) : null,
      };
    },
  };
}

interface Ranked {
  user: UserRecord;
  rank: number;
  value: number;
}

function rank(service: Service, viewerId: string, scores: Scores): Ranked[] {
  const isListed = listedFor(service, viewerId);
  // Drops ids without an account, scores below 1 and people whom this viewer may not find. As this
  // comes before ranking, they leave no gap.
  const listed = [...scores].flatMap(([userId, value]) => {
    const user = service.users.get(userId);
    return user && value >= 1 && isListed(user) ? [{ user, value }] : [];
  });
  // Highest first. Equal scores go by id, which keeps their order the same from one request to the
  // next.
  listed.sort((one, other) => other.value - one.value || (one.user.id < other.user.id ? -1 : 1));
  const ranked: Ranked[] = [];
  for (const [index, { user, value }] of listed.entries()) {
    const before = ranked.at(-1);
    // Equal scores share the rank of the first of them, and the next one counts everybody before
    // it: 40, 40, 10 gives 1, 1, 3.
    ranked.push({ user, value, rank: before?.value === value ? before.rank : index + 1 });
  }
  return ranked;
}

/** Who doesn't want to be found by their name isn't held up to everybody either, and sees that it is so. */
function listedFor(service: Service, viewerId: string): (user: UserRecord) => boolean {
  // With "contacts", it is the listed person's contacts that are asked for the viewer, not the
  // other way round. Bots are left out whatever their setting.
  return ({ id, isBot }) => {
    const { findByUsername } = profileOf(service, id).privacy;
    const isListed =
      findByUsername === "everyone" || (findByUsername === "contacts" && contactsOf(service, id)(viewerId));
    return !isBot && isListed;
  };
}

function describeRanked(service: Service, user: UserRecord, viewerId: string) {
  const person = describePerson(service, user, viewerId);
  // Picks the fields by name, so that whatever else `describePerson` answers stays off the boards.
  const { id, username, displayName, avatarColor, photoRev, avatarMedia, profileStyle } = person;
  const decoration = profileStyle?.decoration ?? null;
  return { id, username, displayName, avatarColor, photoRev, avatarMedia, decoration };
}
