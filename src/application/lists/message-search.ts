/**
 * Finding messages by words and by the filters `from:`, `has:`, `before:` and `after:`. The service finds what this
 * device doesn't have; the device decides what matches.
 */
import * as v from "valibot";
import { ServerMessage } from "../../../contract/messages/message-records";
import { record } from "../../../contract/reading/record";
import { addressesIn } from "../../../contract/text/addresses";
import { cutText } from "../../../contract/text/cutting";
import { textFinder } from "../../../contract/text/searching";
import { path } from "../api/path";
import { ensureSenders } from "../engine/connection/people";
import type { Engine } from "../engine/engine";
import { ingest } from "../engine/messages/receive";
import { findMessages } from "../history/backup-copies";
import type { LocalMessage } from "../messages/local-message";
import { mediaKindOf } from "../messages/message-preview";
import type { KnownUser } from "../state/app-state";

const LONGEST_QUERY = 200;
const MOST_ANSWERED = 100;
const MOST_FOUND = 50;
const MOST_FOUND_IN_CONVERSATION = 100;

const KINDS = ["image", "video", "file", "link"] as const;
type Kind = (typeof KINDS)[number];

export interface SearchQuery {
  /** What is left without the filters. */
  text: string;
  /** In lower case. */
  from: string | null;
  has: Kind[];
  before: number | null;
  after: number | null;
}

export function parseSearchQuery(typed: string): SearchQuery {
  const query: SearchQuery = { text: "", from: null, has: [], before: null, after: null };
  const rest = typed.replace(
    /(\w+):(?:"([^"]*)"|(\S+))/g,
    (token, word: string, quoted?: string, plain = "") =>
      takeFilter(query, word.toLowerCase(), (quoted ?? plain).trim()) ? " " : token,
  );
  return { ...query, text: rest.replace(/\s+/g, " ").trim() };
}

/** False leaves the token in the text: people also write colons. */
function takeFilter(query: SearchQuery, word: string, value: string): boolean {
  if (word === "from") {
    const name = value.replace(/^@/, "").toLowerCase();
    if (name) query.from = name;
    return name !== "";
  }
  if (word === "has") {
    const kind = KINDS.find((known) => known === value.toLowerCase());
    if (kind && !query.has.includes(kind)) query.has.push(kind);
    return kind !== undefined;
  }
  if (word !== "before" && word !== "after") return false;
  // The day itself is neither before nor after itself.
  const midnight = localMidnight(value, word === "after" ? 1 : 0);
  if (midnight === null) return false;
  query[word] = midnight;
  return true;
}

/**
 * So many days later: not all of them have 24 hours. Null for days that no calendar has, which dates would quietly move
 * to the next month.
 */
function localMidnight(text: string, later: number): number | null {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(text) ?? [];
  const date = new Date(Number(year), Number(month) - 1, Number(day));
  const isReal = date.getMonth() === Number(month) - 1 && date.getDate() === Number(day);
  return isReal ? date.setDate(date.getDate() + later) : null;
}

type Sender = Pick<KnownUser, "displayName" | "username">;

export function matchesSearchQuery(
  message: LocalMessage,
  query: SearchQuery,
  sender: Sender | undefined,
): boolean {
  const { text, kind, deleted } = message;
  if (deleted || kind !== "text") return false;
  const at = message.sortTs;
  if (query.before !== null && at >= query.before) return false;
  if (query.after !== null && at < query.after) return false;
  if (!isFrom(message, query.from, sender) || !query.has.every((wanted) => holds(message, wanted)))
    return false;
  return textFinder(query.text)(text);
}

function isFrom({ outgoing }: LocalMessage, from: string | null, sender: Sender | undefined): boolean {
  if (from === null) return true;
  if (from === "me" || from === "you") return outgoing;
  return textFinder(from)(sender?.displayName, sender?.username);
}

function holds({ attachments, text }: LocalMessage, wanted: Kind): boolean {
  if (wanted === "link") return addressesIn(text).length > 0;
  const kind = wanted === "image" ? "photo" : wanted;
  return attachments.some(({ voice, mime }) => !voice && mediaKindOf(mime) === kind);
}

const SearchAnswer = record({ messages: v.array(ServerMessage) });

export interface FoundMessages {
  /** Newest first. */
  messages: readonly LocalMessage[];
  /** What was searched, where that isn't everything. */
  limits: string | null;
}

export const NOTHING_FOUND: FoundMessages = { messages: [], limits: null };

/** Without words, or without the service, it finds what the device has. */
export async function searchMessages(
  engine: Engine,
  typed: string,
  conversationId?: string,
): Promise<FoundMessages> {
  const query = parseSearchQuery(typed);
  const count = query.text === "" ? null : await fetchMatches(engine, query.text, conversationId);
  const { users } = engine.state.get();
  const messages = await findMessages(
    engine,
    (message) => matchesSearchQuery(message, query, users[message.senderUserId]),
    conversationId ? MOST_FOUND_IN_CONVERSATION : MOST_FOUND,
    conversationId,
  );
  return { messages, limits: limitsOf(query, count) };
}

/** `count` is how many messages with the words the service has given; null when it wasn't or couldn't be asked. */
function limitsOf({ text, from, has, before, after }: SearchQuery, count: number | null): string | null {
  if (text === "")
    return "Only messages that have reached this device were searched. Add a word to search them all.";
  if (count === null)
    return "The server couldn't be asked: only messages that have reached this device were searched.";
  const hasFilter = from !== null || has.length > 0 || before !== null || after !== null;
  if (count < MOST_ANSWERED || !hasFilter) return null;
  return `Only the newest ${MOST_ANSWERED} messages with “${text}”, and those that have reached this device, were searched.`;
}

/** Answers how many there are, up to the most that the service gives; null when it can't be asked. */
async function fetchMatches(engine: Engine, text: string, conversationId?: string): Promise<number | null> {
  const words = cutText(text, LONGEST_QUERY);
  const place = path`/v2/messages/search?q=${words}&limit=${MOST_ANSWERED}`;
  const within = conversationId ? path`&conversationId=${conversationId}` : "";
  const answer = await engine.api.json("GET", place + within, SearchAnswer).catch(() => null);
  if (!answer) return null;
  const { messages } = answer;
  for (const message of messages) await ingest(engine, message, { history: true });
  // Results show their senders, and `from:` looks at their names.
  await ensureSenders(engine, messages);
  return messages.length;
}
