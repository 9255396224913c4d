/** Message records as the service sends them, in a length and mixture like those of a busy channel. */
import type { ServerMessage } from "../../contract/messages/message-records";

const FIRST_MESSAGE_AT = Date.UTC(2026, 0, 5, 8);
const MEMBERS = 40;
const SENTENCES = [
  "Morning everyone!",
  "Can someone look at the build before lunch? It fails on the second step since yesterday.",
  "On it 👀",
  "I've put the notes of the meeting into the shared folder, with the open questions at the end.",
  "thanks",
  "Let's move the release to Thursday: the translations aren't back yet, and nobody wants to ship on a Friday.",
  "Résumé of the discussion: we keep the old format, add one field, and tell the partners next week.",
  "😂😂",
  "Does anybody else see the flicker when the sidebar opens? Only happens on my second screen.",
  "https://example.com/articles/how-to-keep-a-long-list-smooth",
];

/** The same records on every call, so that measurements compare. */
export function makeMessageRecords(count = 2_000): ServerMessage[] {
  return Array.from({ length: count }, (_, index) => makeMessageRecord(index));
}

function makeMessageRecord(index: number): ServerMessage {
  const sender = (index * 7) % MEMBERS;
  const serverTs = FIRST_MESSAGE_AT + index * 41_000;
  const isReaction = index % 6 === 5;
  return {
    id: identifier("message", index),
    conversationId: identifier("conversation", 1),
    senderUserId: identifier("user", sender),
    senderDeviceId: sender === 0 ? null : identifier("device", sender),
    cls: isReaction ? "control" : "message",
    payload: isReaction ? makeReaction(index) : makeText(index),
    sentAt: serverTs - 180,
    serverTs,
    mentionAll: index % 500 === 0,
    importedBy: null,
  };
}

function makeReaction(index: number) {
  return { type: "reaction", target: identifier("message", index - 1), emoji: "👍", add: true };
}

function makeText(index: number) {
  const sentences = Array.from({ length: 1 + (index % 4) }, (_, part) => SENTENCES[(index + part * 3) % 10]);
  return {
    type: "text",
    text: sentences.join(" "),
    ...(index % 8 === 1 && { replyTo: identifier("message", index - 1) }),
    ...(index % 12 === 3 && { mentions: [identifier("user", index % MEMBERS)] }),
    ...(index % 25 === 4 && { attachments: [makeAttachment(index)] }),
  };
}

function makeAttachment(index: number) {
  return {
    id: identifier("attachment", index),
    name: `Screenshot ${index}.png`,
    mime: "image/png",
    size: 84_211 + index,
    key: `${"k".repeat(43)}=`,
    nonce: "n".repeat(16),
    sha256: `${"h".repeat(43)}=`,
    w: 1_600,
    h: 900,
  };
}

/** As long as the service's own ids. */
function identifier(kind: string, index: number): string {
  return `${kind}-${index}-`.padEnd(36, "0123456789abcdef");
}
