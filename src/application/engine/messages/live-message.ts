/**
 * Right after the start a conversation may show the snapshot's copies of its messages. Whoever wants to change one of
 * them has to wait for the service's own, and sees that after a moment.
 */
import type { LocalMessage } from "../../messages/local-message";
import { errorMessageOr, ReadableError } from "../../readable-error";
import type { Engine } from "../engine";
import { firstPage, isPreview } from "./first-page";

const LIVE_WAIT_MS = 5000;
const WAITING_MARK_MS = 300;
const UNREACHABLE_TEXT = "Couldn't reach Vantro. Try again in a moment.";
const MESSAGE_CHANGED_TEXT = "That message changed, try again.";

/** Null when the message can't be had; the user is told. */
export async function whenLive(engine: Engine, message: LocalMessage): Promise<LocalMessage | null> {
  try {
    return await liveMessage(engine, message);
  } catch (error) {
    engine.notice("error", errorMessageOr(error, UNREACHABLE_TEXT));
    return null;
  }
}

/** The newest copy of a message that is shown. */
async function liveMessage(engine: Engine, message: LocalMessage): Promise<LocalMessage> {
  const { id, conversationId } = message;
  if (!isPreview(engine, conversationId)) return (await engine.store.message(id)) ?? message;
  const marking = setTimeout(() => setWaiting(engine, id, true), WAITING_MARK_MS);
  try {
    await arrivalOf(engine, conversationId);
    const live = await engine.store.message(id);
    if (live) return live;
    throw new ReadableError(MESSAGE_CHANGED_TEXT);
  } finally {
    clearTimeout(marking);
    setWaiting(engine, id, false);
  }
}

/** A reply needs the message that it answers. */
export async function awaitReplyTarget(
  engine: Engine,
  conversationId: string,
  messageId: string,
): Promise<void> {
  if (!isPreview(engine, conversationId) || (await engine.store.message(messageId))) return;
  await arrivalOf(engine, conversationId);
  if (!(await engine.store.message(messageId))) throw new ReadableError(MESSAGE_CHANGED_TEXT);
}

async function arrivalOf(engine: Engine, conversationId: string): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<null>((resolve) => {
    timer = setTimeout(() => resolve(null), LIVE_WAIT_MS);
  });
  const page = await Promise.race([firstPage(engine, conversationId), late]);
  clearTimeout(timer);
  if (!page) throw new ReadableError(UNREACHABLE_TEXT);
}

function setWaiting({ state }: Engine, messageId: string, isWaiting: boolean): void {
  state.update((current) => {
    if (messageId in current.waiting === isWaiting) return current;
    const { [messageId]: _, ...others } = current.waiting;
    return { ...current, waiting: isWaiting ? { ...others, [messageId]: true } : others };
  });
}
