/** Brings one message into sight, wherever it is. */
import type { Engine } from "./engine/engine";
import { firstPage } from "./engine/first-page";
import { readingPlace } from "./engine/reading-place";
import { loadAround, loadOlder } from "./engine/windows";
import { errorMessageOr } from "./readable-error";
import { navigateTo } from "./routes";

const MOST_PAGES = 30;
const LONGEST_OPENING_MS = 5000;

/** The timeline scrolls to the message that this event names. */
const JUMP_EVENT = "vantro:jump-to-message";

export function onJumpToMessage(listener: (messageId: string) => void): () => void {
  const heard = (event: Event) => listener(String((event as CustomEvent<unknown>).detail));
  window.addEventListener(JUMP_EVENT, heard);
  return () => window.removeEventListener(JUMP_EVENT, heard);
}

/** In the conversation that is open. False when the message isn't there any more; then the user is told. */
export async function jumpToMessage(
  engine: Engine,
  conversationId: string,
  messageId: string,
): Promise<boolean> {
  const isShown = () =>
    engine.state.get().messages[conversationId]?.items.some(({ id }) => id === messageId) ?? false;
  if (!isShown()) {
    try {
      await loadAround(engine, conversationId, messageId);
    } catch (error) {
      // A service that can't look around a message still has the pages that lead there.
      for (let page = 0; page < MOST_PAGES && !isShown(); page++) {
        if (!engine.state.get().messages[conversationId]?.hasMore) break;
        await loadOlder(engine, conversationId);
      }
      if (!isShown()) engine.notice("error", errorMessageOr(error, "That message is no longer available."));
    }
  }
  if (!isShown()) return false;
  window.dispatchEvent(new CustomEvent(JUMP_EVENT, { detail: messageId }));
  return true;
}

/** Opens the conversation first. */
export async function goToMessage(engine: Engine, conversationId: string, messageId: string): Promise<void> {
  const isChannel = engine.state.get().conversations[conversationId]?.type === "CHANNEL";
  navigateTo({ section: isChannel ? "home" : "dms", conversationId });
  const latest = Date.now() + LONGEST_OPENING_MS;
  // The screen opens the conversation once it is drawn.
  while (readingPlace(engine).conversationId !== conversationId) {
    if (Date.now() > latest || engine.live.aborted) return;
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  await firstPage(engine, conversationId);
  if (readingPlace(engine).conversationId === conversationId) {
    await jumpToMessage(engine, conversationId, messageId);
  }
}
