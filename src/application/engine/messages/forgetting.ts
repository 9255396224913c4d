/** Takes messages off this device, as if they had never been here. */
import type { LocalMessage } from "../../messages/local-message";
import type { Engine } from "../engine";
import { storeSummaryChange } from "../reading/conversation-summaries";

const NOTHING_SAID = { lastMessageId: null, lastPreview: null, lastSenderName: null };

/** Whoever calls it also says what the lists name as the last words from then on. */
export async function forgetMessages(
  engine: Engine,
  isMeant: (message: LocalMessage) => boolean,
): Promise<void> {
  const { store, state } = engine;
  const gone = await store.findMessages(isMeant, Number.POSITIVE_INFINITY);
  for (const { id } of gone) await store.removeMessage(id);
  state.update((current) => {
    const windows = Object.entries(current.messages).map(([id, window]) => {
      const items = window.items.filter((message) => !isMeant(message));
      return [id, items.length < window.items.length ? { ...window, items } : window];
    });
    return { ...current, messages: Object.fromEntries(windows) };
  });
  const ids = new Set<string | null>(gone.map(({ id }) => id));
  for (const conversationId of new Set(gone.map((message) => message.conversationId))) {
    await storeSummaryChange(engine, conversationId, ({ lastMessageId }) =>
      ids.has(lastMessageId) ? NOTHING_SAID : null,
    );
  }
}
