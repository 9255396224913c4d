/** What a stretch of a conversation holds besides words: pictures and films, other files, and addresses. */
import type { AttachmentRef } from "../../../../contract/messages/attachment-ref";
import { textFinder } from "../../../../contract/text/searching";
import type { LocalMessage } from "../../../application/messages/local-message";
import { displayHostname } from "../../../application/ui/links/link-warning";
import { isGalleryMedia, isVoiceMessageAttachment } from "../../../media/views/attachment-kinds";
import { textPieces } from "../../text/text-pieces";

/**
 * Where a find came from, copied out of its message so that lists can name the sender and day
 * without it.
 */
interface Origin {
  conversationId: string;
  messageId: string;
  senderUserId: string;
  outgoing: boolean;
  at: number;
}

/**
 * The same file sent again has the same ref.id; together with messageId it tells one sending from
 * another.
 */
export interface GalleryFile extends Origin {
  ref: AttachmentRef;
}

/** The newest first. */
export interface ConversationGallery {
  media: readonly GalleryFile[];
  files: readonly GalleryFile[];
}

export interface GalleryLink extends Origin {
  url: string;
  domain: string;
}

const originOf = (message: LocalMessage): Origin => ({
  conversationId: message.conversationId,
  messageId: message.id,
  senderUserId: message.senderUserId,
  outgoing: message.outgoing,
  at: message.sortTs,
});

/** Takes them oldest first. Voice messages belong to the conversation itself. */
export function collectConversationMedia(messages: readonly LocalMessage[]): ConversationGallery {
  // Keyed by file id. A Map keeps the order of insertion, so the result needs no sorting.
  const found = new Map<string, GalleryFile>();
  // Going backwards makes the first find the latest sending. With m1 holding a, b and m2 holding
  // c, a, the result is c, a from m2, then b from m1. The copy leaves the caller's array as it
  // was.
  for (const message of messages.toReversed()) {
    if (message.deleted) continue;
    for (const ref of message.attachments) {
      if (!isVoiceMessageAttachment(ref) && !found.has(ref.id))
        found.set(ref.id, { ...originOf(message), ref });
    }
  }
  const all = [...found.values()];
  // Both lists come from one pass and opposite tests, so a file lands in exactly one of them.
  return {
    media: all.filter(({ ref }) => isGalleryMedia(ref)),
    files: all.filter(({ ref }) => !isGalleryMedia(ref)),
  };
}

const NOBODY: ReadonlySet<string> = new Set();

/** Each address once, where it was given last. */
export function collectConversationLinks(messages: readonly LocalMessage[]): GalleryLink[] {
  const found = new Map<string, GalleryLink>();
  for (const message of messages.toReversed()) {
    if (message.deleted) continue;
    for (const { kind, text: url } of textPieces(message.text, NOBODY)) {
      // The lookup is skipped for other kinds of text and for addresses already found. An address
      // without a displayable host gives no domain and is left out.
      const domain = kind === "address" && !found.has(url) ? displayHostname(url) : null;
      if (domain) found.set(url, { ...originOf(message), url, domain });
    }
  }
  return [...found.values()];
}

export function filterAttachmentsByName(
  items: readonly GalleryFile[],
  typed: string,
): readonly GalleryFile[] {
  // Made once per call and used for all names.
  const isFound = textFinder(typed);
  return items.filter(({ ref }) => isFound(ref.name));
}
