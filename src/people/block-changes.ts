/**
 * What the user's devices do when somebody is blocked, or isn't any more: in shared places the person's words, and what is
 * counted of them, go and come back. Between two people, what was said before stays.
 */
import { SharedLoad } from "../application/engine/connection/shared-load";
import { untilAnswered } from "../application/engine/connection/until-answered";
import { type Engine, type EngineArea, engineMemory } from "../application/engine/engine";
import { forgetMessages } from "../application/engine/messages/forgetting";
import { changeMessage } from "../application/engine/messages/message-status";
import { reloadStretch } from "../application/engine/messages/windows";
import { readingPlace } from "../application/engine/reading/reading-place";
import { recount } from "../application/engine/reading/summary-sync";
import { dropCall } from "../application/engine/reading/thread-calls";
import { backupCopies } from "../application/history/backup-copies";
import type { LocalMessage } from "../application/messages/local-message";
import { withoutPeople } from "../application/messages/message-changes";
import { raised } from "../application/state/state-changes";
import { fetchBlockedUsers } from "./privacy";

const memory = engineMemory((engine) => ({
  /** Null until the service has told it. */
  blocked: null as ReadonlySet<string> | null,
  load: new SharedLoad(() => followBlocks(engine)),
}));

async function followBlocks(engine: Engine): Promise<void> {
  const blocked = new Set(await untilAnswered(engine, () => fetchBlockedUsers(engine)));
  if (engine.live.aborted) return;
  const before = memory(engine).blocked;
  memory(engine).blocked = blocked;
  if (before === null) {
    // Only copies from an earlier start can still tell of somebody who was blocked meanwhile.
    await forgetShared(engine, ({ senderUserId }) => blocked.has(senderUserId));
    return;
  }
  const added = new Set([...blocked].filter((id) => !before.has(id)));
  const hasEnded = [...before].some((id) => !blocked.has(id));
  if (added.size > 0) await forgetWords(engine, added);
  if (added.size > 0 || hasEnded) await showAgain(engine);
}

async function forgetWords(engine: Engine, people: ReadonlySet<string>): Promise<void> {
  const { users } = engine.state.get();
  // Programs may have spoken for them. What these have said for others comes back with the service's pages.
  const isFromProgram = ({ senderUserId, rich }: LocalMessage) =>
    users[senderUserId]?.bot === true || rich?.webhook != null;
  await forgetShared(engine, (message) => people.has(message.senderUserId) || isFromProgram(message));
  const isTouched = (message: LocalMessage) =>
    isShared(engine, message) && withoutPeople(message, people) !== message;
  for (const { id } of await engine.store.findMessages(isTouched, Number.POSITIVE_INFINITY)) {
    await changeMessage(engine, id, (message) => withoutPeople(message, people));
  }
}

function isShared({ state }: Engine, { conversationId }: LocalMessage): boolean {
  const { conversations } = state.get();
  return Object.hasOwn(conversations, conversationId) && conversations[conversationId]?.type !== "DM";
}

async function forgetShared(engine: Engine, matches: (message: LocalMessage) => boolean): Promise<void> {
  const isMeant = (message: LocalMessage) =>
    message.kind !== "call" && matches(message) && isShared(engine, message);
  const copies = backupCopies(engine);
  for (const { id } of copies.newest(isMeant)) copies.remove(id);
  for (const { id } of await forgetMessages(engine, isMeant)) dropCall(engine, id);
}

async function showAgain(engine: Engine): Promise<void> {
  engine.state.update((state) => ({ ...state, serverThreadCounts: {}, threadRev: state.threadRev + 1 }));
  const { conversationId } = readingPlace(engine);
  const isShown = conversationId && engine.state.get().conversations[conversationId]?.type !== "DM";
  const reload = async () => isShown && untilAnswered(engine, () => reloadStretch(engine, conversationId));
  await Promise.allSettled([recount(engine), reload()]);
  if (!conversationId) return;
  engine.state.update((state) => ({
    ...state,
    threadRevs: raised(state.threadRevs, conversationId),
    collectionRevs: raised(state.collectionRevs, conversationId),
  }));
}

/** Whoever was blocked while this device was away is found out about when it is back. */
function follow(engine: Engine): void {
  void memory(engine)
    .load.told()
    .catch(() => {});
}

export const BLOCKS: EngineArea = { refreshed: follow, frames: { "connections.updated": follow } };
