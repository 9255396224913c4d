/** The tables of conversations, with the ways in which they are read. */
import type { Service } from "../service";
import type { ConversationRecord, MemberRecord, MessageRecord, QueueRecord } from "./records";

export type ConversationTables = ReturnType<typeof openTables>;

const opened = new WeakMap<Service, ConversationTables>();

export function conversationTables(service: Service): ConversationTables {
  const known = opened.get(service);
  if (known) return known;
  const tables = openTables(service);
  opened.set(service, tables);
  return tables;
}

function openTables({ store }: Service) {
  const conversations = store.largeTable<ConversationRecord>("conversations");
  const members = store.largeTable<MemberRecord>("members");
  const messages = store.largeTable<MessageRecord>("messages");
  const queue = store.largeTable<QueueRecord>("queue");
  return {
    conversations,
    members,
    membersOf: members.index("conversationId", "joinedAt"),
    placesOf: members.index("userId", "joinedAt"),
    messages,
    /** Of one class, in the order in which the service took them. */
    history: messages.index("conversationId", "cls", "serverTs"),
    changesOf: messages.index("target", "serverTs"),
    repliesTo: messages.index("threadRoot", "serverTs"),
    queue,
    queueOf: queue.index("deviceId", "id"),
    /** The message and the person who has got it. */
    deliveries: store.largeTable<{ id: string }>("deliveries"),
  };
}
