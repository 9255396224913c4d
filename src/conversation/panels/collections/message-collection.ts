/**
 * Some of a conversation's messages: those that are pinned, those of a thread, or those with pictures or files. The
 * service has them all, page by page. The device has the newer copies of what it knows, and whatever has come or been
 * written since the page was asked for.
 */
import type { Engine } from "../../../application/engine/engine";
import {
  type CollectionKind,
  type MessageCollection,
  storedCopies,
  type ThreadCount,
} from "../../../application/engine/messages/history";
import { compareMessages, type LocalMessage } from "../../../application/messages/local-message";
import { mediaKindOf } from "../../../application/messages/message-preview";
import { listThreadsFromMessages } from "../../../application/messages/threads";

const MOST_ON_DEVICE = 5000;

export interface CollectionName {
  conversationId: string;
  kind: CollectionKind;
  /** The first message of the thread, for the kind "thread". */
  rootId?: string;
}

export interface ServedPage extends MessageCollection {
  /** Nothing newer stands on a page before it. */
  isNewest: boolean;
}

/** Oldest first. */
export interface CollectionContent {
  messages: readonly LocalMessage[];
  threads: readonly ThreadCount[];
  /** The message that the thread is about; null when it can't be had. */
  root: LocalMessage | null;
}

type Belongs = (message: LocalMessage, rootId?: string) => boolean;

const hasFile = ({ deleted, attachments }: LocalMessage, isMedia: boolean) =>
  !deleted && attachments.some(({ voice, mime }) => !voice && (mediaKindOf(mime) !== "file") === isMedia);

const BELONGS: Readonly<Record<CollectionKind, Belongs>> = {
  pins: ({ pinned, deleted }) => pinned && !deleted,
  thread: ({ threadRootId }, rootId) => threadRootId === rootId,
  threads: () => true,
  media: (message) => hasFile(message, true),
  files: (message) => hasFile(message, false),
};

/** Without a page of the service, as far as the device knows. */
export async function readCollection(
  engine: Engine,
  { conversationId, kind, rootId }: CollectionName,
  page: ServedPage | null,
): Promise<CollectionContent> {
  const { store } = engine;
  const first = rootId === undefined ? null : await store.message(rootId);
  const root = first?.conversationId === conversationId ? first : null;
  const belongs = (message: LocalMessage) => BELONGS[kind](message, rootId);
  if (!page) {
    const messages = (await store.findMessages(belongs, MOST_ON_DEVICE, conversationId)).reverse();
    return { messages, root, threads: kind === "threads" ? threadsAmong(messages) : [] };
  }
  const listed = (await storedCopies(engine, page.messages)).filter(belongs);
  if (!page.isNewest || kind === "threads") return { messages: listed, root, threads: page.threads };
  const ids = new Set(page.messages.map(({ id }) => id));
  const [oldest] = page.more ? page.messages : [];
  const isNews = (message: LocalMessage) =>
    belongs(message) && !ids.has(message.id) && (!oldest || compareMessages(message, oldest) > 0);
  const news = await store.findMessages(isNews, MOST_ON_DEVICE, conversationId);
  return { messages: [...listed, ...news].sort(compareMessages), root, threads: page.threads };
}

function threadsAmong(messages: readonly LocalMessage[]): ThreadCount[] {
  return listThreadsFromMessages(messages).map(({ rootId, replies, lastReplyTs }) => {
    return { rootId, replyCount: replies, lastReplyTs };
  });
}
