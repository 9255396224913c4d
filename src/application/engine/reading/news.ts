/** New messages that deserve a notice. Of those that arrive together, each conversation tells of one. */
import type { LocalMessage } from "../../messages/local-message";
import { notifyIncoming } from "../../notifications/incoming";
import { type Engine, engineMemory } from "../engine";
import { conversationSummary } from "./conversation-summaries";
import type { whoIsCalled } from "./mentioned";
import { readingPlace } from "./reading-place";
import { isOpenCall } from "./thread-calls";

type Calls = ReturnType<typeof whoIsCalled>;

const URGENCY: readonly Calls[] = [null, "all", "me"];

const waiting = engineMemory(() => new Map<string, { message: LocalMessage; calls: Calls }>());

export function noteNews(engine: Engine, message: LocalMessage, calls: Calls): void {
  if (message.threadRootId === null) markPlace(engine, message.conversationId);
  const known = waiting(engine).get(message.conversationId);
  if (known && URGENCY.indexOf(known.calls) > URGENCY.indexOf(calls)) return;
  waiting(engine).set(message.conversationId, { message, calls });
}

/** Whoever has left the window at the end of the conversation finds a line there, which moves nothing when they come back. */
function markPlace(engine: Engine, conversationId: string): void {
  const place = readingPlace(engine);
  if (place.isFocused || !place.atLatest || place.conversationId !== conversationId) return;
  engine.state.update((state) => {
    const { messages, local } = state;
    const window = messages[conversationId];
    const unreadAfter = local[conversationId]?.readUpTo;
    if (!window || window.unreadAfter === unreadAfter) return state;
    return { ...state, messages: { ...messages, [conversationId]: { ...window, unreadAfter } } };
  });
}

/** As the messages are by now: what has been read on another device or deleted is no news any more. */
export async function tellNews(engine: Engine): Promise<void> {
  const news = [...waiting(engine).values()];
  waiting(engine).clear();
  for (const { message, calls } of news) {
    const { id, conversationId, sortTs } = message;
    const current = (await engine.store.message(id)) ?? message;
    const { readUpTo } = await conversationSummary(engine, conversationId);
    const isRead = calls ? !isOpenCall(engine, id) : sortTs <= readUpTo;
    if (current.deleted || isRead) continue;
    const conversation = engine.state.get().conversations[conversationId] ?? null;
    notifyIncoming(engine, current, conversation, calls);
  }
}
