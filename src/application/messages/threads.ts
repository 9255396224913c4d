/** Threads as lists show them: those of one conversation, and those that the user takes part in. */
import { cutText } from "../../../contract/text/cutting";
import { textFinder } from "../../../contract/text/searching";
import { compareMessages, type LocalMessage } from "./local-message";

const THREAD_TITLE_MAX = 120;
const THREAD_LIST_MAX = 200;
const THREAD_ACTIVITY_MAX = 30;

/** The title, else the text's first line that says something. */
export function threadTitleOf(title: string | undefined, text: string, fallback: string): string {
  if (title?.trim()) return title.trim();
  const line = /\S.*/.exec(text)?.[0].trim() ?? "";
  return cutText(line, THREAD_TITLE_MAX) || fallback;
}

/** The title that a post was given. It is also the first line of its text: whoever edits that gives it another one. */
export function givenTitle({
  rich,
  text,
  editedAt,
}: Pick<LocalMessage, "rich" | "text" | "editedAt">): string | undefined {
  const isRenamed = editedAt !== null && text.split("\n", 1)[0]?.trim() !== rich?.title?.trim();
  return isRenamed ? undefined : rich?.title;
}

export interface ThreadListEntry {
  rootId: string;
  title: string;
  senderId: string;
  outgoing: boolean;
  replies: number;
  lastReplyTs: number;
}

/** The threads whose first message is among these, the one answered last first. */
export function listThreadsFromMessages(messages: readonly LocalMessage[]): ThreadListEntry[] {
  const byId = new Map(messages.map((message) => [message.id, message]));
  const threads: ThreadListEntry[] = [];
  for (const [rootId, replies] of repliesByRoot(messages)) {
    const root = byId.get(rootId);
    if (!root || root.deleted) continue;
    threads.push({
      rootId,
      title: threadTitleOf(givenTitle(root), root.text, root.attachments[0]?.name ?? "Attachment"),
      senderId: root.senderUserId,
      outgoing: root.outgoing,
      replies: replies.length,
      lastReplyTs: newestOf(replies).sortTs,
    });
  }
  return threads.sort((one, other) => other.lastReplyTs - one.lastReplyTs).slice(0, THREAD_LIST_MAX);
}

export function filterThreadsByTitle<Thread extends { title: string }>(
  threads: readonly Thread[],
  query: string,
): Thread[] {
  const isFound = textFinder(query);
  return threads.filter(({ title }) => isFound(title));
}

export interface ThreadActivityEntry {
  rootId: string;
  conversationId: string;
  /** Null when this device doesn't have it. */
  root: LocalMessage | null;
  replies: number;
  unseen: number;
  lastReplyAt: number;
  lastReplierId: string;
}

/** The threads that the user began, answered in or follows: first those with news, and the latest first. */
export function listThreadActivity(
  replies: readonly LocalMessage[],
  roots: ReadonlyMap<string, LocalMessage>,
  /** By thread, the sort time up to which the user has seen it. */
  seen: ReadonlyMap<string, number>,
  followed: ReadonlySet<string>,
): ThreadActivityEntry[] {
  const entries: ThreadActivityEntry[] = [];
  for (const [rootId, thread] of repliesByRoot(replies)) {
    const root = roots.get(rootId) ?? null;
    const own = thread.filter(({ outgoing }) => outgoing);
    if (!root?.outgoing && own.length === 0 && !followed.has(rootId)) continue;
    const last = newestOf(thread);
    const seenUpTo = Math.max(seen.get(rootId) ?? 0, own.length > 0 ? newestOf(own).sortTs : 0);
    entries.push({
      rootId,
      conversationId: last.conversationId,
      root,
      replies: thread.length,
      unseen: thread.filter(({ outgoing, sortTs }) => !outgoing && sortTs > seenUpTo).length,
      lastReplyAt: last.sortTs,
      lastReplierId: last.senderUserId,
    });
  }
  return entries.sort(byNews).slice(0, THREAD_ACTIVITY_MAX);
}

function byNews(one: ThreadActivityEntry, other: ThreadActivityEntry): number {
  return Number(other.unseen > 0) - Number(one.unseen > 0) || other.lastReplyAt - one.lastReplyAt;
}

function newestOf(messages: readonly LocalMessage[]): LocalMessage {
  return messages.reduce((newest, message) => (compareMessages(message, newest) > 0 ? message : newest));
}

function repliesByRoot(messages: readonly LocalMessage[]): Map<string, LocalMessage[]> {
  const threads = new Map<string, LocalMessage[]>();
  for (const message of messages) {
    if (message.threadRootId === null || message.deleted) continue;
    const thread = threads.get(message.threadRootId);
    if (thread) thread.push(message);
    else threads.set(message.threadRootId, [message]);
  }
  return threads;
}
