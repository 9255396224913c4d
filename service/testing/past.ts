/** Years of talk for one account, put straight into the records of a service that isn't running. */
import type { UserRecord } from "../accounts/records";
import type { MessageRecord } from "../conversations/records";
import { conversationTables } from "../conversations/tables";
import { memberId } from "../rights/access";
import { directId } from "../rights/direct";
import type { ConversationRecord, MemberRecord } from "../rights/records";
import type { Store } from "../store/store";

const MINUTE = 60_000;
const WORDS = "a calm page is often plain markup and some patience while people read and write to each other";

interface Past {
  conversations: number;
  /** In each of them. */
  messages: number;
  /** People who exist already: the conversations with them are the newest. */
  friends: readonly string[];
}

/** Answers the ids of the account's direct conversations, the newest first. */
export function makePast(store: Store, userId: string, { conversations, messages, friends }: Past): string[] {
  const now = Date.now();
  return store.together(() =>
    Array.from({ length: conversations }, (_, number) => {
      const otherId = friends[number] ?? addStranger(store, number);
      const lastAt = now - (number + 1) * MINUTE;
      return addDirect(store, [userId, otherId], messages, lastAt);
    }),
  );
}

function addStranger(store: Store, number: number): string {
  const id = `usr_stranger${number}`;
  store.table<UserRecord>("users").put({
    id,
    username: `stranger${number}`,
    displayName: `Stranger ${number}`,
    avatarColor: number % 8,
    identityKey: "",
    createdAt: 1,
  });
  return id;
}

function addDirect(store: Store, people: [string, string], count: number, lastAt: number): string {
  const tables = conversationTables({ store });
  const id = directId(...people);
  const createdAt = lastAt - count * MINUTE;
  const conversation: ConversationRecord = {
    id,
    type: "DM",
    orgId: null,
    name: null,
    topic: null,
    archived: false,
    photoRev: null,
    channel: null,
    request: null,
    createdAt,
    updatedAt: createdAt,
  };
  tables.conversations.put(conversation);
  for (const userId of people) {
    const member: MemberRecord = {
      id: memberId(id, userId),
      conversationId: id,
      type: "DM",
      userId,
      role: "MEMBER",
      joinedAt: createdAt,
      readUpTo: lastAt,
      hasOwnMessages: false,
      isHidden: false,
    };
    tables.members.put(member);
  }
  for (let number = 0; number < count; number++) {
    const serverTs = lastAt - (count - 1 - number) * MINUTE;
    const message: MessageRecord = {
      id: `${id}_${number}`,
      conversationId: id,
      senderUserId: people[number % 2] ?? "",
      senderDeviceId: null,
      cls: "message",
      payload: { type: "text", text: `${number} ${WORDS.slice(0, 10 + ((number * 37) % 80))}` },
      sentAt: serverTs,
      serverTs,
      mentionAll: false,
      importedBy: null,
      onlyFor: null,
      deleted: false,
      deliveredTo: [],
    };
    tables.messages.put(message);
  }
  tables.clocks.put({ id, lastTs: lastAt });
  return id;
}
