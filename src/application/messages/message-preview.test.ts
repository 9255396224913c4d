import { expect, test } from "vitest";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { makeMessage } from "../../testing/local-message";
import type { LocalMessage } from "./local-message";
import { messagePreviewText } from "./message-preview";

function file(mime: string, given: Partial<AttachmentRef> = {}): AttachmentRef {
  return { id: "f", name: "a.bin", mime, size: 1, key: "k", nonce: "n", sha256: "h", ...given };
}

const photo = file("IMAGE/png");
const video = file("video/mp4");
const gif = {
  provider: "tenor",
  id: "g",
  url: "https://media.tenor.com/g.gif",
  width: 9,
  height: 9,
} as const;
const missed = { outcome: "missed", startedBy: "anna", group: false } as const;

test.each<[Partial<LocalMessage>, string]>([
  [{ deleted: true, attachments: [photo] }, "Message deleted"],
  [{ kind: "call", call: { callId: "k", video: true } }, "📞 Video call"],
  [{ kind: "call", call: { callId: "k", video: false, info: missed } }, "📞 Missed voice call"],
  [{ kind: "undecryptable", text: "Sent from a newer version" }, "Couldn't be decrypted"],
  [{ rich: { contact: { name: "Ben", phones: [], emails: [] } } }, "👤 Ben"],
  [{ rich: { location: { lat: 1, lon: 2 } } }, "📍 Location"],
  [{ rich: { location: { lat: 1, lon: 2, label: "Home" } } }, "📍 Home"],
  [{ text: " ", attachments: [file("audio/mp4", { voice: true }), photo] }, "🎤 Voice message"],
  [{ text: "", attachments: [photo] }, "📷 Photo"],
  [{ text: "", attachments: [photo, photo] }, "📷 2 photos"],
  [{ text: "", attachments: [video, video, video] }, "🎬 3 videos"],
  [{ text: "", attachments: [photo, video] }, "📎 2 attachments"],
  [{ text: "", attachments: [file("text/plain", { name: "notes.txt" })] }, "📎 notes.txt"],
  [{ text: "Look", attachments: [photo] }, "📎 Look"],
  [{ text: gif.url, rich: { gif } }, "GIF"],
  [{ text: "Hello" }, "Hello"],
])("%j reads as %s", (given, preview) => {
  expect(messagePreviewText(makeMessage("m", 1, given))).toBe(preview);
});
