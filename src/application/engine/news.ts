/** New messages that deserve a notice. Of those that arrive together, each conversation tells of one. */
import type { LocalMessage } from "../messages/local-message";
import { notifyIncoming } from "../notifications/incoming";
import { type Engine, engineMemory } from "./engine";
import type { whoIsCalled } from "./mentioned";

type Calls = ReturnType<typeof whoIsCalled>;

const URGENCY: readonly Calls[] = [null, "all", "me"];

const waiting = engineMemory(() => new Map<string, { message: LocalMessage; calls: Calls }>());

export function noteNews(engine: Engine, message: LocalMessage, calls: Calls): void {
  const known = waiting(engine).get(message.conversationId);
  if (known && URGENCY.indexOf(known.calls) > URGENCY.indexOf(calls)) return;
  waiting(engine).set(message.conversationId, { message, calls });
}

export function tellNews(engine: Engine): void {
  const news = [...waiting(engine).values()];
  waiting(engine).clear();
  for (const { message, calls } of news) {
    const conversation = engine.state.get().conversations[message.conversationId] ?? null;
    notifyIncoming(engine, message, conversation, calls);
  }
}
