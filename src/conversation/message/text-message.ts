import type { LocalMessage } from "../../application/messages/local-message";
import { isRichOnly } from "../../application/messages/mentions";

/** What somebody has said, and nobody has taken back. */
export function isTextMessage({ kind, deleted }: Pick<LocalMessage, "kind" | "deleted">): boolean {
  return kind === "text" && !deleted;
}

/** What couldn't be sent, nobody has: a reaction or an answer to it would reach nobody either. */
export function isAnswerable(message: Pick<LocalMessage, "kind" | "deleted" | "status">): boolean {
  return isTextMessage(message) && message.status !== "FAILED";
}

/** Files can be given words later. A poll or a sticker has a text as well, which only stands in for it. */
export function takesWords(message: LocalMessage): boolean {
  return isTextMessage(message) && !isRichOnly(message.rich);
}
