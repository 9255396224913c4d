/** Takes messages off this device, as if they had never been here. */
import type { LocalMessage } from "../../messages/local-message";
import type { Engine } from "../engine";
import { NOTHING_SAID, storeSummaryChange } from "../reading/conversation-summaries";

/** Answers them. Whoever calls it also says what the lists name as the last words from then on. */
export async function forgetMessages(
  engine: Engine,
  isMeant: (message: LocalMessage) => boolean,
): Promise<readonly LocalMessage[]> {
  const { store, state } = engine;
  const gone = await store.takeMessages(isMeant);
  state.update((current) => {
    const windows = Object.entries(current.messages).map(([id, window]) => {
      const items = window.items.filter((message) => !isMeant(message));
      return [id, items.length < window.items.length ? { ...window, items } : window];
    });
    return { ...current, messages: Object.fromEntries(windows) };
  });
  const lastIds = new Set((await store.conversations()).map(({ lastMessageId }) => lastMessageId));
  for (const { id, conversationId } of gone) {
    if (!lastIds.has(id)) continue;
    await storeSummaryChange(engine, conversationId, ({ lastMessageId }) =>
      lastMessageId === id ? NOTHING_SAID : null,
    );
  }
  return gone;
}
