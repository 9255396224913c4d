/** Puts messages where they show, and keeps their status in step with the sending. */
import type { LocalMessage } from "../messages/local-message";
import { showMessage } from "../state/state-changes";
import { refreshPreview } from "./conversation-summaries";
import type { Engine } from "./engine";

export function show({ state }: Engine, message: LocalMessage): void {
  state.update((current) => {
    const next = showMessage(current, message);
    return message.threadRootId === null ? next : { ...next, threadRev: next.threadRev + 1 };
  });
}

export async function storeAndShow(engine: Engine, message: LocalMessage): Promise<void> {
  await engine.store.putMessage(message);
  show(engine, message);
}

/** The service's time decides about the place from here on. */
export async function markSent(engine: Engine, messageId: string, serverTs: number): Promise<void> {
  const message = await engine.store.message(messageId);
  if (!message) return;
  const isNews = message.status === "SENDING" || message.status === "HELD";
  const status = isNews ? "SENT" : message.status;
  await storeAndShow(engine, { ...message, serverTs, sortTs: serverTs, status, errorText: null });
  await refreshPreview(engine, message.conversationId);
}

export async function markFailed(engine: Engine, messageId: string, errorText: string): Promise<void> {
  const message = await engine.store.message(messageId);
  if (message) await storeAndShow(engine, { ...message, status: "FAILED", errorText });
}
