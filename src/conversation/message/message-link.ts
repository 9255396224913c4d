/** Handing out the link that opens a message, for the people of its conversation. */
import type { Engine } from "../../application/engine/engine";
import { whenLive } from "../../application/engine/messages/live-message";
import type { LocalMessage } from "../../application/messages/local-message";
import { buildMessageLink } from "../../application/navigation/links";
import { copyText } from "../../application/ui/clipboard";
import { currentTexts } from "../../i18n/text";

/** The others have it too. */
export function isShareableMessage({ deleted, status }: Pick<LocalMessage, "deleted" | "status">): boolean {
  return !deleted && status !== "SENDING" && status !== "FAILED" && status !== "HELD";
}

export async function copyMessageLink(engine: Engine, message: LocalMessage): Promise<void> {
  const live = await whenLive(engine, message);
  if (!live) return;
  const isCopied = await copyText(buildMessageLink(live.conversationId, live.id));
  if (isCopied) engine.notice("info", currentTexts()("msg_link_copied"));
  else engine.notice("error", "Couldn't copy the link.");
}
