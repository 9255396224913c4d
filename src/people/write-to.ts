import { openDirectConversation } from "../application/engine/conversations";
import type { Engine } from "../application/engine/engine";
import { navigateTo } from "../application/navigation/routes";
import { typeAhead } from "../application/ui/keys/message-boxes";

export function writeTo(engine: Engine, userId: string, onOpen = () => {}): Promise<void> {
  return typeAhead(async () => {
    const conversationId = await openDirectConversation(engine, userId);
    onOpen();
    navigateTo({ section: "dms", conversationId });
  });
}
