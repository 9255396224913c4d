/** The tables of conversations, with the ways in which they are read. */
import { placeTables } from "../rights/tables";
import type { Service } from "../service";
import { tableSet } from "../store/table-set";
import type {
  ChangeRecord,
  ClockRecord,
  ControlRecord,
  FileUseRecord,
  MentionRecord,
  MessageRecord,
  QueueRecord,
  ShelfRecord,
  ThreadRecord,
} from "./records";

export type ConversationTables = ReturnType<typeof conversationTables>;

export const conversationTables = tableSet((store) => {
  const messages = store.largeTable<MessageRecord>("messages");
  const controls = store.largeTable<ControlRecord>("controls");
  const changes = store.largeTable<ChangeRecord>("changes");
  const shelves = store.largeTable<ShelfRecord>("shelves");
  const threads = store.largeTable<ThreadRecord>("threads");
  const mentions = store.largeTable<MentionRecord>("mentions");
  const queue = store.largeTable<QueueRecord>("queue");
  const fileUses = store.largeTable<FileUseRecord>("fileUses");
  return {
    ...placeTables({ store }),
    clocks: store.largeTable<ClockRecord>("clocks"),
    messages,
    history: messages.index("conversationId", "onlyFor", "serverTs"),
    /** Leads past thousands of deleted ones, as moderators leave them behind. */
    undeleted: messages.index("conversationId", "onlyFor", "deleted", "serverTs"),
    historyOfSender: messages.index("conversationId", "onlyFor", "senderUserId", "serverTs"),
    /** Kept as long as they may wait in a queue, or their sender may send them again. */
    controls,
    controlsByAge: controls.index("serverTs"),
    controlsIn: controls.index("conversationId", "onlyFor"),
    editsOf: controls.index("edited"),
    changes,
    changesOf: changes.index("target", "kind"),
    reactionsOf: changes.index("target", "reactedBy"),
    changesIn: changes.index("conversationId"),
    shelves,
    onShelf: shelves.index("shelf", "onlyFor", "serverTs"),
    shelvesIn: shelves.index("conversationId"),
    threads,
    threadsOf: threads.index("conversationId", "onlyFor", "serverTs"),
    mentions,
    mentionsOf: mentions.index("called", "serverTs"),
    mentionsIn: mentions.index("conversationId"),
    fileUses,
    usesOfFile: fileUses.index("fileId", "conversationId"),
    usesIn: fileUses.index("conversationId"),
    queue,
    queueOf: queue.index("deviceId", "number"),
    queueByAge: queue.index("createdAt"),
  };
});

/**
 * No two events of a conversation share a time, and a clock that is set back changes no order: pages, queues and reading
 * marks go by it.
 */
export function nextTime(service: Service, conversationId: string): number {
  const serverTs = lastTime(service, conversationId) + 1;
  conversationTables(service).clocks.put({ id: conversationId, lastTs: serverTs });
  return serverTs;
}

/** What was said until now stands up to it in the order, and what is said from now on behind it. */
export function lastTime(service: Service, conversationId: string): number {
  return Math.max(service.now() - 1, lastSaid(service, conversationId));
}

/** The same, and true as well when the clock is ahead and set back later. */
export function lastSaid(service: Service, conversationId: string): number {
  return conversationTables(service).clocks.get(conversationId)?.lastTs ?? 0;
}
