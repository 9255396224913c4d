import { openDirectConversation } from "../application/engine/conversations";
import type { Engine } from "../application/engine/engine";
import { navigateTo } from "../application/navigation/routes";
import { holdTyping } from "../application/ui/dialogs/typed-ahead";

/** Until the service has answered, what is typed waits: it is for this person, and not for whoever is open. */
export async function writeTo(engine: Engine, userId: string, onOpen = () => {}): Promise<void> {
  let place: string | null = null;
  const writeThere = holdTyping(
    (focused) => focused.matches(".composer-field") && window.location.pathname === place,
  );
  try {
    const conversationId = await openDirectConversation(engine, userId);
    onOpen();
    navigateTo({ section: "dms", conversationId });
    place = window.location.pathname;
  } finally {
    writeThere();
  }
}
