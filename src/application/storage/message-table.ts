/**
 * The messages that this page holds, by conversation and in display order, so that opening, marking and counting one
 * conversation never looks at the others.
 */
import { compareMessages, type LocalMessage } from "../messages/local-message";

type Place = Pick<LocalMessage, "sortTs" | "id">;
type MessageTest = (message: LocalMessage) => boolean;

export class MessageTable {
  private readonly byId = new Map<string, LocalMessage>();
  private readonly byConversation = new Map<string, LocalMessage[]>();
  private readonly replies = new Map<string, LocalMessage>();

  get(id: string): LocalMessage | undefined {
    return this.byId.get(id);
  }

  ids(): string[] {
    return [...this.byId.keys()];
  }

  put(message: LocalMessage): void {
    this.remove(message.id);
    this.byId.set(message.id, message);
    if (message.threadRootId !== null) this.replies.set(message.id, message);
    const messages = this.of(message.conversationId);
    messages.splice(placeOf(messages, message), 0, message);
  }

  remove(id: string): void {
    const known = this.byId.get(id);
    if (!known) return;
    this.byId.delete(id);
    this.replies.delete(id);
    const messages = this.of(known.conversationId);
    messages.splice(placeOf(messages, known), 1);
  }

  /** Takes out all that match. Answers them, those of each conversation in display order. */
  take(matches: MessageTest): LocalMessage[] {
    const taken: LocalMessage[] = [];
    for (const [conversationId, messages] of this.byConversation) {
      const left: LocalMessage[] = [];
      for (const message of messages) (matches(message) ? taken : left).push(message);
      if (left.length < messages.length) this.byConversation.set(conversationId, left);
    }
    for (const { id } of taken) {
      this.byId.delete(id);
      this.replies.delete(id);
    }
    return taken;
  }

  /** The newest that match, newest first. */
  newest(matches: MessageTest, limit = Number.POSITIVE_INFINITY, conversationId?: string): LocalMessage[] {
    if (conversationId !== undefined) return newestOf(this.of(conversationId), matches, limit);
    return [...this.byConversation.values()]
      .flatMap((messages) => newestOf(messages, matches, limit))
      .sort((one, other) => compareMessages(other, one))
      .slice(0, limit);
  }

  /** The last ones before a place, oldest first. */
  before(conversationId: string, place: Place, count: number): LocalMessage[] {
    const messages = this.of(conversationId);
    const end = placeOf(messages, place);
    return messages.slice(Math.max(0, end - count), end);
  }

  threadReplies(): LocalMessage[] {
    return [...this.replies.values()].sort(compareMessages);
  }

  private of(conversationId: string): LocalMessage[] {
    const known = this.byConversation.get(conversationId);
    if (known) return known;
    const messages: LocalMessage[] = [];
    this.byConversation.set(conversationId, messages);
    return messages;
  }
}

function newestOf(messages: readonly LocalMessage[], matches: MessageTest, limit: number): LocalMessage[] {
  const found: LocalMessage[] = [];
  for (let index = messages.length - 1; index >= 0 && found.length < limit; index--) {
    const message = messages[index];
    if (message && matches(message)) found.push(message);
  }
  return found;
}

/** The index of the first message that doesn't stand before the place. New messages come last, so it looks there first. */
function placeOf(messages: readonly LocalMessage[], place: Place): number {
  const last = messages.at(-1);
  if (!last || compareMessages(last, place) < 0) return messages.length;
  let start = 0;
  let end = messages.length - 1;
  while (start < end) {
    const middle = (start + end) >> 1;
    const message = messages[middle];
    if (message && compareMessages(message, place) < 0) start = middle + 1;
    else end = middle;
  }
  return start;
}
