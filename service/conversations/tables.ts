/** The tables of conversations, with the ways in which they are read. */
import type { Service } from "../service";
import type {
  ChangeRecord,
  ClockRecord,
  ConversationRecord,
  EventRecord,
  MemberRecord,
  MentionRecord,
  MessageRecord,
  QueueRecord,
  ShelfRecord,
  ThreadRecord,
} from "./records";

export type ConversationTables = ReturnType<typeof conversationTables>;

export function conversationTables({ store }: Pick<Service, "store">) {
  const conversations = store.largeTable<ConversationRecord>("conversations");
  const members = store.largeTable<MemberRecord>("members");
  const messages = store.largeTable<MessageRecord>("messages");
  const controls = store.largeTable<EventRecord>("controls");
  const changes = store.largeTable<ChangeRecord>("changes");
  const shelves = store.largeTable<ShelfRecord>("shelves");
  const threads = store.largeTable<ThreadRecord>("threads");
  const mentions = store.largeTable<MentionRecord>("mentions");
  const queue = store.largeTable<QueueRecord>("queue");
  return {
    conversations,
    channelsOf: conversations.index("orgId", "createdAt"),
    members,
    membersOf: members.index("conversationId", "joinedAt"),
    placesOf: members.index("userId", "type", "joinedAt"),
    clocks: store.largeTable<ClockRecord>("clocks"),
    messages,
    history: messages.index("conversationId", "onlyFor", "serverTs"),
    historyOfSender: messages.index("conversationId", "onlyFor", "senderUserId", "serverTs"),
    /** Kept as long as they may wait in a queue, or their sender may send them again. */
    controls,
    controlsByAge: controls.index("serverTs"),
    controlsIn: controls.index("conversationId"),
    changes,
    changesOf: changes.index("target", "kind"),
    changesIn: changes.index("conversationId"),
    shelves,
    onShelf: shelves.index("shelf", "onlyFor", "serverTs"),
    shelvesIn: shelves.index("conversationId"),
    threads,
    threadsOf: threads.index("conversationId", "onlyFor", "serverTs"),
    mentions,
    mentionsOf: mentions.index("called", "serverTs"),
    mentionsIn: mentions.index("conversationId"),
    queue,
    queueOf: queue.index("deviceId", "number"),
  };
}
