/** A message in one line, for lists and notices. */
import { cutText } from "../../../contract/text/cutting";
import { callEntryTexts, plainCallText } from "./call-outcome";
import { lengthBeforeCostly } from "./costly-letters";
import type { LocalMessage } from "./local-message";

/** More than any line or card has room for. What is cut out of sight has to be laid out all the same. */
const LONGEST_PREVIEW = 300;

const MOST_COSTLY = 40;

export function firstWords(text: string): string {
  const words = cutText(text, LONGEST_PREVIEW);
  return cutText(words, lengthBeforeCostly(words, MOST_COSTLY));
}

/** What it says, in a line that quotes it. */
export function quotedWords({ rich, text }: LocalMessage): string {
  // The text of a GIF is its address, for apps that can't show it.
  return rich?.gif ? "GIF" : firstWords(text);
}

export function messagePreviewText(message: LocalMessage): string {
  const { kind, call, rich, attachments, outgoing } = message;
  const text = quotedWords(message);
  if (message.deleted) return "Message deleted";
  if (kind === "call") {
    const video = call?.video ?? false;
    const title = call?.info ? callEntryTexts(call.info, video, outgoing, null).title : plainCallText(video);
    return `📞 ${title}`;
  }
  if (kind === "undecryptable") return "Couldn't be decrypted";
  if (rich?.contact) return `👤 ${rich.contact.name}`;
  if (rich?.location) return `📍 ${rich.location.label || "Location"}`;
  if (attachments.length === 0) return text;
  return text.trim() === "" ? filesPreview(attachments) : `📎 ${text}`;
}

function filesPreview(attachments: LocalMessage["attachments"]): string {
  const [first] = attachments;
  if (first?.voice) return "🎤 Voice message";
  const kinds = new Set(attachments.map(({ mime }) => mediaKindOf(mime)));
  const kind = kinds.size === 1 ? [...kinds][0] : "file";
  const count = attachments.length;
  if (kind === "photo") return count === 1 ? "📷 Photo" : `📷 ${count} photos`;
  if (kind === "video") return count === 1 ? "🎬 Video" : `🎬 ${count} videos`;
  return count === 1 ? `📎 ${first?.name}` : `📎 ${count} attachments`;
}

export type MediaKind = "photo" | "video" | "file";

export function mediaKindOf(mime: string): MediaKind {
  const type = mime.toLowerCase();
  if (type.startsWith("image/")) return "photo";
  return type.startsWith("video/") ? "video" : "file";
}
