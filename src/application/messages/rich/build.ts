/** Rich content out of a payload, and its plain text for those who can't show it. */
import { extractCustomEmoji, validExpressionRef } from "../../../../contract/messages/expression-rules";
import type { MessagePayload } from "../../../../contract/messages/message-payload";
import { isAllowedGifUrl, isReferenceId } from "../../../../contract/messages/references";
import { cleanLine } from "../../../../contract/text/cutting";
import { isEmoji } from "../../../../contract/text/emoji";
import { findSticker, stickerFallbackText, validStickerRef } from "../../../media/sticker-catalogue";
import type { RichContent } from "../rich-content";
import { botRichFields } from "./bot-fields";
import { mapLinkOf, sanitizeContact, sanitizeForwardOrigin } from "./people-places";
import { pollFallbackText, sanitizePoll } from "./polls";

/**
 * Both limits cut what is too long or too many; neither refuses the message.
 */
const LONGEST_TITLE = 120;
const MOST_TAGS = 5;

/** Null when the message is nothing but text and files. */
export function buildRichContent(payload: MessagePayload): RichContent | null {
  // The empty default gives the emoji extraction a string to search even when a message has no
  // text.
  const { text = "", location, animoji, link, gif } = payload;
  const contact = payload.contact && sanitizeContact(payload.contact);
  const poll = payload.poll && sanitizePoll(payload.poll);
  const sticker = payload.sticker && validStickerRef(payload.sticker);
  const title = cleanPostTitle(payload.title);
  const tags = cleanPostTags(payload.tags);
  const customEmoji = extractCustomEmoji(payload.customEmoji ?? [], text);
  const customSticker = payload.customSticker && validExpressionRef(payload.customSticker);
  // An origin counts only together with the forwarded flag. Without the flag it is ignored,
  // however well formed it is.
  const origin = payload.forwarded && payload.origin && sanitizeForwardOrigin(payload.origin);
  // Spreading undefined, null, false or an empty string adds no key, so a part that is absent or
  // refused leaves no trace. The key count at the end relies on this: a part written as a plain
  // property with the value undefined would make the object look filled.
  const rich: RichContent = {
    ...(contact && { contact }),
    ...(location && { location }),
    ...(animoji && isEmoji(animoji) && { animoji }),
    ...(link && { link }),
    ...(poll && { poll }),
    ...(sticker && { sticker }),
    ...(gif && isAllowedGifUrl(gif) && { gif }),
    ...(title && { title }),
    ...(tags.length > 0 && { tags }),
    ...(customEmoji.length > 0 && { customEmoji }),
    ...(customSticker && { customSticker }),
    ...(origin && { origin }),
    ...botRichFields(payload),
  };
  return Object.keys(rich).length > 0 ? rich : null;
}

/**
 * Falls back with `||` rather than `??`, because a blank title is cleaned to an empty string: "
 * My\nday " becomes "My day", and " " becomes null.
 */
export function cleanPostTitle(title = ""): string | null {
  return cleanLine(title, LONGEST_TITLE) || null;
}

/**
 * Filters, removes repeats and cuts in that order, so bad or repeated tags use up none of the five
 * places: "a", "a", "b c", "d" gives "a", "d".
 */
function cleanPostTags(tags: readonly string[] = []): string[] {
  return [...new Set(tags.filter(isReferenceId))].slice(0, MOST_TAGS);
}

/** Sent as the message's text. Empty for what needs none, like a forum post's title. */
export function richFallbackText(rich: RichContent): string {
  // The first part present wins, in the order of the checks below, and the others go unmentioned.
  const { contact, location, poll, sticker, gif, animoji = "" } = rich;
  if (contact) {
    const { name, phones, emails, userId, username } = contact;
    // Without an account to lead to, the card's details are written out, one to a line.
    if (!userId) return [`👤 ${name}`, ...phones, ...emails].join("\n");
    return username ? `👤 ${name} (@${username})` : `👤 ${name}`;
  }
  if (location) return location.label ? `📍 ${location.label}\n${mapLinkOf(location)}` : mapLinkOf(location);
  if (poll) return pollFallbackText(poll);
  if (sticker) {
    // The reference may name a sticker that the catalogue doesn't have, and such a message still
    // needs some text.
    const known = findSticker(sticker);
    return known ? stickerFallbackText(known) : "Sticker";
  }
  return gif?.url ?? animoji;
}
