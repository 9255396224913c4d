/*
 * Opens the direct conversation with a user and goes there; onOpen runs in between, and not at all
 * when opening fails.
 */
import { openDirectConversation } from "../application/engine/conversations";
import type { Engine } from "../application/engine/engine";
import { wayOut } from "../application/ui/data/way-out";

export function writeTo(
  engine: Engine,
  userId: string,
  onOpen = () => {},
  left?: AbortSignal,
): Promise<void> {
  return wayOut(left, async (goTo) => {
    const conversationId = await openDirectConversation(engine, userId);
    onOpen();
    goTo({ section: "dms", conversationId });
  });
}
