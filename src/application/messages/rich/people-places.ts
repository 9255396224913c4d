/** Contact cards, shared locations, and the place that a forwarded message comes from. */
import type { InferInput } from "valibot";
import type {
  ClaimedOrigin,
  ContactCard,
  SharedLocation,
} from "../../../../contract/messages/message-payload";
import { isReferenceId } from "../../../../contract/messages/references";
import { cleanLine, cutText } from "../../../../contract/text/cutting";
import type { ForwardOrigin } from "../rich-content";

const LONGEST_NAME = 100;
const LONGEST_CONTACT_ENTRY = 64;
const MOST_CONTACT_ENTRIES = 5;
const LONGEST_LABEL = 120;
const LONGEST_PLACE = 60;
/** In metres. Beyond it, the accuracy says nothing any more. */
const COARSEST_ACCURACY = 100_000;

/**
 * The anchors make the whole username fit or fail: "b n" is refused for its space, not shortened
 * to "b". The part from the @ on is optional.
 */
const USERNAME_PATTERN = /^[A-Za-z0-9_.-]{1,64}(?:@[A-Za-z0-9.-]{1,190})?$/;

/** Null without a name. The card of somebody with an account leads to the account, and says nothing else. */
export function sanitizeContact(contact: ContactCard): ContactCard | null {
  // Trimmed before the cut, so that spaces around the name don't use up its length.
  const name = cutText(contact.name.trim(), LONGEST_NAME);
  if (!name) return null;
  const userId = contact.userId?.trim() ?? "";
  // A bad account id such as "../u1" doesn't cost the whole card: the id and username go, and the
  // name, phones and emails stay.
  if (!isReferenceId(userId)) {
    return { name, phones: cleanEntries(contact.phones), emails: cleanEntries(contact.emails) };
  }
  const username = contact.username?.trim() ?? "";
  return { name, phones: [], emails: [], userId, ...(USERNAME_PATTERN.test(username) && { username }) };
}

/**
 * Repeats are looked for after trimming and cutting, so " 1 " and "1" are one entry. Blanks and
 * repeats go before the limit of five applies.
 */
function cleanEntries(entries: readonly string[]): string[] {
  const texts = entries.map((entry) => cutText(entry.trim(), LONGEST_CONTACT_ENTRY)).filter(Boolean);
  return [...new Set(texts)].slice(0, MOST_CONTACT_ENTRIES);
}

export function contactFromUser(userId: string, displayName: string, username?: string): ContactCard | null {
  // With neither a display name nor a username the name is empty, and sanitizeContact then returns
  // null.
  const name = displayName.trim() || (username ?? "");
  return sanitizeContact({ name, phones: [], emails: [], userId, username });
}

/**
 * A card with an account has its phones and emails left out altogether, not sent as empty lists.
 * Any other card is returned as the same object, not a copy.
 */
export function contactForPayload(contact: ContactCard): InferInput<typeof ContactCard> {
  if (!contact.userId) return contact;
  const { phones, emails, ...others } = contact;
  return others;
}

/** Null for a point that isn't on the globe. */
export function sanitizeLocation({ lat, lon, accuracyM, label = "" }: SharedLocation): SharedLocation | null {
  // Asks for what is valid and negates it, so that NaN is refused too: a comparison with NaN is
  // false, and a check for `> 90` would let it pass.
  if (!(Math.abs(lat) <= 90 && Math.abs(lon) <= 180)) return null;
  // A useless accuracy is dropped while the point stays: 99,999 is kept, 100,000 and -1 are not.
  const hasAccuracy = accuracyM !== undefined && accuracyM >= 0 && accuracyM < COARSEST_ACCURACY;
  const name = cutText(label.trim(), LONGEST_LABEL);
  return { lat, lon, ...(hasAccuracy && { accuracyM }), ...(name && { label: name }) };
}

export function mapLinkOf({ lat, lon }: SharedLocation): string {
  // toFixed also keeps exponents out of the link: 1e-7 is written as 0.000000.
  const [latitude, longitude] = [lat.toFixed(6), lon.toFixed(6)];
  const point = `mlat=${latitude}&mlon=${longitude}`;
  return `https://www.openstreetmap.org/?${point}#map=16/${latitude}/${longitude}`;
}

export function locationText({ lat, lon, accuracyM }: SharedLocation): string {
  const point = `${lat.toFixed(5)}, ${lon.toFixed(5)}`;
  return accuracyM === undefined ? point : `${point} · within ${Math.trunc(accuracyM)} m`;
}

export function sanitizeForwardOrigin(origin: ClaimedOrigin): ForwardOrigin | null {
  const place = cleanLine(origin.place, LONGEST_PLACE);
  if (!place) return null;
  const { at = 0, conversationId = "", messageId = "" } = origin;
  // A message can only be found by both ids, so when one is missing or malformed the other is
  // dropped as well.
  const isLinked = isReferenceId(conversationId) && isReferenceId(messageId);
  return {
    place,
    at: at > 0 ? at : null,
    conversationId: isLinked ? conversationId : null,
    messageId: isLinked ? messageId : null,
  };
}

/**
 * Turns the nulls of a cleaned origin back into missing keys. Cleaning the result again gives the
 * same origin.
 */
export function forwardOriginForPayload(origin: ForwardOrigin): ClaimedOrigin {
  const { place, at, conversationId, messageId } = origin;
  return {
    place,
    ...(at !== null && { at }),
    ...(conversationId && messageId && { conversationId, messageId }),
  };
}
