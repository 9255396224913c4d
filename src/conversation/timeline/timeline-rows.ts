/**
 * What each row of a timeline shows: the message, who speaks, and what stands above it. A row that would be drawn as
 * before stays the same record, and so isn't drawn again.
 */
import type { LocalMessage } from "../../application/messages/local-message";
import { commonStart } from "./common-start";
import type { Speaker, Speakers } from "./speakers";

/** Whoever speaks again within this time goes on where they were. */
export const GROUP_GAP_MS = 5 * 60_000;

export interface TimelineRow {
  message: LocalMessage;
  speaker: Speaker;
  /** Begins a run, and shows picture, name and time. */
  first: boolean;
  startsDay: boolean;
  startsUnread: boolean;
  /** What the message answers, if that is loaded. */
  quoted: LocalMessage | null;
  quotedSpeaker: Speaker | null;
  /** In lower case. */
  mentionNames: ReadonlySet<string>;
  threadCount: number;
  highlighted: boolean;
  editing: boolean;
  /** An action waits for the service's copy of the message. */
  waiting: boolean;
  translation: string | null;
  /** How times are written. */
  timeFormat: string;
}

/** What the user is doing with single messages. */
export interface RowMarks {
  highlighted: string | null;
  editing: string | null;
  translations: ReadonlyMap<string, string>;
}

export const NO_MARKS: RowMarks = { highlighted: null, editing: null, translations: new Map() };

export interface TimelineContent {
  /** Oldest first. */
  messages: readonly LocalMessage[];
  /** Shows this thread only; without it, the conversation without its threads. */
  threadRoot: string | null;
  speakers: Speakers;
  /** Up to when the user had read; null when nothing was unread. */
  unreadAfter: number | null;
  /** The service's count of replies, by the thread's first message. */
  serverThreadCounts: ReadonlyMap<string, number>;
  marks: RowMarks;
  waiting: Readonly<Record<string, true>>;
  timeFormat: string;
}

/** The answered function remembers the rows that it has made. */
export function createRowPlan(): (content: TimelineContent) => readonly TimelineRow[] {
  const known = new Map<string, TimelineRow>();
  const namesOf = createNameSets();
  let last: { content: TimelineContent; rows: readonly TimelineRow[] } | null = null;
  return (content) => {
    const rows = last ? settledRows(last.content, last.rows, content) : [];
    const settled = rows.length;
    drawRows(rows, content, namesOf);
    for (let index = settled; index < rows.length; index++) {
      const row = rows[index];
      const before = row && known.get(row.message.id);
      if (before && isSameRow(before, row)) rows[index] = before;
      else if (row) known.set(row.message.id, row);
    }
    last = { content, rows };
    return rows;
  };
}

/** Most changes concern the last messages: the rows before them stay, unless something behind reaches back to them. */
function settledRows(
  before: TimelineContent,
  rows: readonly TimelineRow[],
  content: TimelineContent,
): TimelineRow[] {
  const names = Object.keys(content) as (keyof TimelineContent)[];
  const isSame = names.every((name) => name === "messages" || content[name] === before[name]);
  const start = commonStart(before.messages, content.messages);
  if (!isSame || start === 0) return [];
  const changed = [...before.messages.slice(start), ...content.messages.slice(start)];
  const ids = new Set(changed.map(({ id }) => id));
  const isCounted = content.threadRoot === null && changed.some(({ threadRootId }) => threadRootId !== null);
  if (isCounted) return [];
  const settled = rows.slice(0, rows.findLastIndex(({ message }) => !ids.has(message.id)) + 1);
  const isAnswered = settled.some(({ message: { replyToId } }) => replyToId !== null && ids.has(replyToId));
  return isAnswered ? [] : settled;
}

/** Field by field: with thousands of rows, a general comparison takes longer than the drawing. */
function isSameRow(one: TimelineRow, other: TimelineRow): boolean {
  return (
    one.message === other.message &&
    one.speaker === other.speaker &&
    one.first === other.first &&
    one.startsDay === other.startsDay &&
    one.startsUnread === other.startsUnread &&
    one.quoted === other.quoted &&
    one.quotedSpeaker === other.quotedSpeaker &&
    one.mentionNames === other.mentionNames &&
    one.threadCount === other.threadCount &&
    one.highlighted === other.highlighted &&
    one.editing === other.editing &&
    one.waiting === other.waiting &&
    one.translation === other.translation &&
    one.timeFormat === other.timeFormat
  );
}

type NamesOf = (message: LocalMessage, speakers: Speakers) => ReadonlySet<string>;

const NOBODY: ReadonlySet<string> = new Set();

/** The same names are the same set. */
function createNameSets(): NamesOf {
  const sets = new Map<string, ReadonlySet<string>>();
  return ({ mentions }, speakers) => {
    if (mentions.length === 0) return NOBODY;
    const names = mentions.flatMap((id) => speakers.get(id)?.username?.toLowerCase() ?? []);
    const key = names.join(" ");
    const set = sets.get(key) ?? new Set(names);
    sets.set(key, set);
    return set;
  };
}

/** Adds the rows that follow those that are there already. */
function drawRows(rows: TimelineRow[], content: TimelineContent, namesOf: NamesOf): void {
  const { threadRoot, speakers, unreadAfter, marks, waiting, timeFormat } = content;
  let previous = rows.at(-1)?.message ?? null;
  const start = previous ? content.messages.lastIndexOf(previous) + 1 : 0;
  const messages = content.messages.slice(start);
  const countOf = threadCounts(content, messages);
  const answered = answeredMessages(messages, content.messages);
  const startsDay = dayStarts();
  if (previous) startsDay(previous.sortTs);
  let isUnreadMarked = unreadAfter === null || rows.some(({ startsUnread }) => startsUnread);
  for (const message of messages) {
    const { id, replyToId, threadRootId } = message;
    const isShown =
      threadRoot === null ? threadRootId === null : id === threadRoot || threadRootId === threadRoot;
    const speaker = speakers.get(message.senderUserId);
    if (!isShown || !speaker) continue;
    const isNewDay = startsDay(message.sortTs);
    const isNews = !message.outgoing && !message.deleted && timeOf(message) > (unreadAfter ?? 0);
    const isUnread = !isUnreadMarked && isNews;
    isUnreadMarked ||= isUnread;
    const quoted = (replyToId !== null && answered.get(replyToId)) || null;
    rows.push({
      message,
      speaker,
      first: isNewDay || previous === null || startsRun(message, previous, threadRoot),
      startsDay: isNewDay,
      startsUnread: isUnread,
      quoted,
      quotedSpeaker: (quoted && speakers.get(quoted.senderUserId)) ?? null,
      mentionNames: namesOf(message, speakers),
      threadCount: countOf(id),
      highlighted: marks.highlighted === id,
      editing: marks.editing === id,
      waiting: waiting[id] === true,
      translation: marks.translations.get(id) ?? null,
      timeFormat,
    });
    previous = message;
  }
}

export function timeOf({ serverTs, sortTs }: LocalMessage): number {
  return serverTs ?? sortTs;
}

function startsRun(message: LocalMessage, previous: LocalMessage, threadRoot: string | null): boolean {
  return (
    message.senderUserId !== previous.senderUserId ||
    message.sortTs - previous.sortTs > GROUP_GAP_MS ||
    message.kind !== "text" ||
    previous.kind !== "text" ||
    message.rich?.webhook?.name !== previous.rich?.webhook?.name ||
    previous.id === threadRoot
  );
}

/** Tells of each moment, in their order, whether a new day has begun. Calendars are slow, so each day asks once. */
function dayStarts(): (time: number) => boolean {
  let start = Number.POSITIVE_INFINITY;
  let end = Number.NEGATIVE_INFINITY;
  return (time) => {
    if (time >= start && time < end) return false;
    const day = new Date(time);
    start = day.setHours(0, 0, 0, 0);
    end = day.setDate(day.getDate() + 1);
    return true;
  };
}

/** What these messages answer, among all. Also replies in threads can be answered. */
function answeredMessages(
  messages: readonly LocalMessage[],
  all: readonly LocalMessage[],
): ReadonlyMap<string, LocalMessage> {
  const answered = new Map<string, LocalMessage>();
  const wanted = new Set<string>();
  for (const { replyToId } of messages) if (replyToId !== null) wanted.add(replyToId);
  if (wanted.size === 0) return answered;
  for (const message of all) if (wanted.has(message.id)) answered.set(message.id, message);
  return answered;
}

function threadCounts(
  { threadRoot, serverThreadCounts }: TimelineContent,
  messages: readonly LocalMessage[],
): (id: string) => number {
  if (threadRoot !== null) return () => 0;
  const local = new Map<string, number>();
  for (const { threadRootId, deleted } of messages) {
    if (threadRootId !== null && !deleted) local.set(threadRootId, (local.get(threadRootId) ?? 0) + 1);
  }
  return (id) => serverThreadCounts.get(id) ?? local.get(id) ?? 0;
}
