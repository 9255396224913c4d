import { openDirectConversation } from "../application/engine/conversations";
import type { Engine } from "../application/engine/engine";
import { typeAhead } from "../application/ui/keys/message-boxes";

export function writeTo(engine: Engine, userId: string, onOpen = () => {}): Promise<void> {
  return typeAhead(async (goTo) => {
    const conversationId = await openDirectConversation(engine, userId);
    onOpen();
    goTo({ section: "dms", conversationId });
  });
}
