/** Which reactions a message takes: emoji that exist, or those of its community, and so many from one person. */
import { parseLoneShortcode } from "../../../contract/messages/expression-rules";
import { bareEmoji, isEmoji } from "../../../contract/text/emoji";
import { hasEmoji } from "../../expressions/expressions";
import { ApiFailure } from "../../failure";
import type { Service } from "../../service";
import { conversationTables } from "../tables";

const MOST_OF_ONE_PERSON = 20;

/** Under which reactions with this emoji are kept, however a keyboard writes it. */
export function reactionKind(emoji: string): string {
  return `reaction ${bareEmoji(emoji)}`;
}

/** As a message from another time may have it, whose community may have other emoji by now. */
export function isReaction(text: string): boolean {
  return isEmoji(text) || parseLoneShortcode(text) !== null;
}

export function checkNewReaction(
  service: Service,
  emoji: string,
  { target, userId, orgId }: { target: string; userId: string; orgId: string | null },
): void {
  const name = parseLoneShortcode(emoji);
  const isKnown = name === null ? isEmoji(emoji) : orgId !== null && hasEmoji(service, orgId, name);
  if (!isKnown) throw new ApiFailure(400, "invalid_payload", "There is no such emoji here.");
  const { reactionsOf } = conversationTables(service);
  if (reactionsOf.count({ target, reactedBy: userId }) < MOST_OF_ONE_PERSON) return;
  const message = `You can give a message up to ${MOST_OF_ONE_PERSON} reactions.`;
  throw new ApiFailure(403, "limit_reached", message);
}
