/** Finds messages, people, channels, communities and groups: only what the searcher may see. */
import { bareUsername } from "../../contract/accounts/name-rules";
import { textFinder } from "../../contract/text/searching";
import { signedInUser } from "../accounts/sessions";
import { ConversationView } from "../conversations/describe";
import { AnswerSize } from "../conversations/messages/answer-size";
import { describeEvent } from "../conversations/messages/describe-event";
import { timesOfDue } from "../conversations/messages/due-words";
import { seenMessage, sees, type Viewer, viewerOf } from "../conversations/messages/seen-messages";
import { type Lane, wordFinder } from "../conversations/messages/words";
import { conversationTables } from "../conversations/tables";
import { ApiFailure, unlessRefused } from "../failure";
import { cursorOf, wordsOf } from "../list-queries";
import { answerList } from "../long-answer";
import { describePerson } from "../people/describe";
import { findPeople } from "../people/finding";
import { memberAccess, memberId } from "../rights/access";
import { channelsIn } from "../rights/org-members";
import type { MemberRecord } from "../rights/records";
import { Standings } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { inTurns } from "../turns";

const LONGEST_QUERY = 200;
const MOST_MESSAGES = 100;
/** How many messages are looked at for the text itself, of those with the words and of those whose words are due. */
const MOST_CANDIDATES = 3000;
const MOST_RESULTS = 50;

export function searchRoutes(service: Service): Routes {
  return {
    "GET /v2/messages/search": (call) =>
      answerList(service, call, "messages", async function* (userId) {
        const query = call.url.searchParams;
        const text = wordsOf(query, LONGEST_QUERY);
        const limit = limitOf(query, MOST_MESSAGES);
        const places = text === "" ? [] : placesOf(service, userId, query);
        const messages = await findMessages(service, places, text, limit);
        for (const found of messages) yield describeFound(service, found, text);
      }),

    "GET /v1/search": async (call) => {
      const { user } = signedInUser(service, call);
      const query = call.url.searchParams;
      const words = wordsOf(query, LONGEST_QUERY);
      const types = new Set((query.get("types") ?? Object.keys(DIRECTORIES).join()).split(","));
      const from = cursorOf(query);
      const limit = limitOf(query, MOST_RESULTS);
      const results: [string, object][] = [];
      for (const type of types) {
        const find = Object.hasOwn(DIRECTORIES, type) ? DIRECTORIES[type] : undefined;
        if (!find) throw new ApiFailure(400, "invalid_request", "There is nothing of that kind to search.");
        const search = { words, orgId: query.get("orgId"), most: from + limit + 1 };
        const found = words === "" ? [] : await find(service, user.id, search);
        const items = found.slice(from, from + limit);
        const next = found.length > from + limit ? String(from + limit) : null;
        results.push([type, { items: items.map((describe) => describe()), next }]);
      }
      return { results: Object.fromEntries(results) };
    },
  };
}

function limitOf(query: URLSearchParams, most: number): number {
  return Math.min(most, Math.max(1, Math.trunc(Number(query.get("limit"))) || most));
}

function placesOf(service: Service, userId: string, query: URLSearchParams): MemberRecord[] {
  const conversationId = query.get("conversationId");
  if (conversationId !== null) return [memberAccess(service, conversationId, userId).member];
  return conversationTables(service)
    .placesOf.list({ userId })
    .filter(({ isHidden }) => !isHidden);
}

interface Found {
  place: MemberRecord;
  id: string;
}

/** The words lead to candidates; whether one really has the text, and may be seen, is looked at from the newest on. */
async function findMessages(
  service: Service,
  places: readonly MemberRecord[],
  text: string,
  limit: number,
): Promise<Found[]> {
  const { history } = conversationTables(service);
  const isFound = textFinder(text);
  const viewers = new Map<MemberRecord, Viewer | null>();
  const viewerOfPlace = (place: MemberRecord) => {
    const viewer = viewers.get(place) ?? viewerFor(service, place);
    viewers.set(place, viewer);
    return viewer;
  };
  const size = new AnswerSize();
  const found: Found[] = [];
  for await (const { place, lane, serverTs } of inTurns(await findCandidates(service, places, text, limit))) {
    const viewer = viewerOfPlace(place);
    const moment = { after: { serverTs: serverTs - 1 }, before: { serverTs: serverTs + 1 } };
    const said = viewer ? history.list(lane, moment) : [];
    const meant = said.filter((message) => viewer && sees(viewer, message) && isFound(message.payload.text));
    for (const message of meant) if (size.takes(message)) found.push({ place, id: message.id });
    if (found.length >= limit) break;
  }
  return found.slice(0, limit);
}

interface Candidate {
  place: MemberRecord;
  lane: Lane;
  serverTs: number;
}

async function findCandidates(
  service: Service,
  places: readonly MemberRecord[],
  text: string,
  limit: number,
): Promise<Candidate[]> {
  const find = wordFinder(service, text);
  const withWords: Candidate[] = [];
  const due: Candidate[] = [];
  for await (const place of inTurns(places)) {
    const { conversationId, hasOwnMessages, userId } = place;
    for (const onlyFor of hasOwnMessages ? [null, userId] : [null]) {
      const lane = { conversationId, onlyFor };
      const times = new Set(find(lane, limit));
      for (const serverTs of times) withWords.push({ place, lane, serverTs });
      for (const serverTs of timesOfDue(service, lane)) {
        if (!times.has(serverTs)) due.push({ place, lane, serverTs });
      }
    }
  }
  // Each has room of its own: after an import thousands are due, whatever they say, and would leave none to the others.
  const newestFirst = (one: Candidate, other: Candidate) => other.serverTs - one.serverTs;
  return [withWords, due]
    .flatMap((candidates) => candidates.sort(newestFirst).slice(0, MOST_CANDIDATES))
    .sort(newestFirst);
}

/** As it is by now: others may have changed it while the rest was looked for, or taken away the right to read it. */
function describeFound(service: Service, { place, id }: Found, text: string): object | null {
  const viewer = viewerFor(service, place);
  const message = viewer && seenMessage(service, viewer, id);
  return message && textFinder(text)(message.payload.text) ? describeEvent(message) : null;
}

/** Null where the person has lost the right to read. */
function viewerFor(service: Service, { conversationId, userId }: MemberRecord): Viewer | null {
  return unlessRefused(() => viewerOf(service, memberAccess(service, conversationId, userId)));
}

interface Search {
  words: string;
  /** Only in this community. */
  orgId: string | null;
  /** Nobody looks at what comes after so many. */
  most: number;
}

type Describe = () => object | null;

/** Gives what was found in order, each described only when it is shown. */
type Directory = (service: Service, userId: string, search: Search) => Describe[] | Promise<Describe[]>;

const DIRECTORIES: Readonly<Record<string, Directory>> = {
  people: async (service, userId, { words, most }) => {
    const found = await findPeople(service, userId, bareUsername(words), most);
    return found.map(({ person, nickname }) => () => ({
      ...describePerson(service, person, userId),
      nickname,
    }));
  },
  channels: findChannels,
  workspaces: (service, userId, { words }) => {
    const isFound = textFinder(words);
    const orgs = orgsOf(service, userId).filter(({ org }) => isFound(org.name));
    return orgs.map(({ org: { id, name }, role: myRole }) => () => ({ id, name, myRole }));
  },
  groups: (service, userId, { words }) => {
    const { placesOf: places, conversations } = conversationTables(service);
    const view = new ConversationView(service, userId);
    const isFound = textFinder(words);
    return places.list({ userId, type: "GROUP" }).flatMap((member) => {
      const group = conversations.get(member.conversationId);
      return group && isFound(group.name) ? [() => view.describe(group, member)] : [];
    });
  },
};

function orgsOf(service: Service, userId: string) {
  const standings = new Standings(service, userId);
  return orgTables(service)
    .orgsOf.list({ userId })
    .flatMap(({ orgId }) => standings.in(orgId) ?? []);
}

/** Also those that the person hasn't joined yet. */
function findChannels(service: Service, userId: string, { words, orgId, most }: Search) {
  const view = new ConversationView(service, userId);
  const { members } = conversationTables(service);
  const isFound = textFinder(words.replace(/^#/, ""));
  const orgs = orgsOf(service, userId).filter(({ org }) => orgId === null || org.id === orgId);
  const found: (() => object)[] = [];
  for (const { org } of orgs) {
    for (const channel of channelsIn(service, org.id)) {
      if (found.length === most) return found;
      if (channel.archived || !isFound(channel.name)) continue;
      const member = members.get(memberId(channel.id, userId));
      if (view.shows(channel, member))
        found.push(() => ({ ...view.describe(channel, member), orgName: org.name }));
    }
  }
  return found;
}
