/** When somebody is blocked, or isn't any more, the service tells anew what the user sees of them in shared places. */
import { SharedLoad } from "../application/engine/connection/shared-load";
import { untilAnswered } from "../application/engine/connection/until-answered";
import { type Engine, type EngineArea, engineMemory } from "../application/engine/engine";
import { openConversation } from "../application/engine/messages/windows";
import { readingPlace } from "../application/engine/reading/reading-place";
import { dropCall } from "../application/engine/reading/thread-calls";
import { doubtMessages } from "../application/history/backup-copies";
import type { LocalMessage } from "../application/messages/local-message";
import { fetchBlockedUsers } from "./privacy";

const memory = engineMemory((engine) => ({
  /** Null until the service has told it. */
  blocked: null as ReadonlySet<string> | null,
  load: new SharedLoad(() => followBlocks(engine)),
}));

async function followBlocks(engine: Engine): Promise<void> {
  const blocked = new Set(await untilAnswered(engine, () => fetchBlockedUsers(engine)));
  const before = memory(engine).blocked;
  memory(engine).blocked = blocked;
  if (engine.live.aborted || before === null || isSame(before, blocked)) return;
  const theirs = ({ senderUserId }: LocalMessage) => blocked.has(senderUserId);
  for (const { id } of await engine.store.findMessages(theirs, Number.POSITIVE_INFINITY))
    dropCall(engine, id);
  await doubtMessages(engine);
  await openConversation(engine, readingPlace(engine).conversationId);
}

function isSame(one: ReadonlySet<string>, other: ReadonlySet<string>): boolean {
  return one.size === other.size && [...one].every((id) => other.has(id));
}

/** The user may have blocked somebody on another device. */
function follow(engine: Engine): void {
  void memory(engine)
    .load.told()
    .catch(() => {});
}

export const BLOCKS: EngineArea = { refreshed: follow, frames: { "connections.updated": follow } };
