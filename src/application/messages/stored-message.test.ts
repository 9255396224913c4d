import * as v from "valibot";
import { expect, test } from "vitest";
import { makeMessage } from "../../testing/local-message";
import { HistoryItemDocument, restoreMessage, storeMessage } from "./stored-message";

function backUpAndRestore(message: object) {
  const document = v.parse(HistoryItemDocument, JSON.parse(JSON.stringify({ v: 1, message })));
  return document.message && restoreMessage(document.message);
}

const message = makeMessage("m1", 100, {
  outgoing: true,
  sealed: true,
  status: "READ",
  replyToId: "m0",
  mentions: ["ben"],
  mentionAll: true,
  attachments: [
    { id: "f", name: "a.png", mime: "image/png", size: 1, key: "k", nonce: "n", sha256: "h", w: 4 },
  ],
  editedAt: 150,
  reactions: { "👍": ["ben"] },
  readBy: ["ben"],
  rich: {
    poll: {
      question: "Tea?",
      options: [
        { id: "o1", text: "Yes" },
        { id: "o2", text: "No", emoji: "👎" },
      ],
      multi: false,
    },
    votes: { ben: ["o1"] },
    votePrivacy: { ben: true },
    origin: { place: "Friends", at: null, conversationId: null, messageId: null },
    embeds: [{ title: "News", url: "https://a.example", color: 255 }],
    buttons: [
      { kind: "link", label: "Read", url: "https://a.example" },
      { kind: "action", emoji: "🎫", action: "open_ticket", panelId: null },
    ],
    webhook: { id: "w1", name: "Bot", avatarRev: 3 },
  },
});

test("a message comes back from the backup as it was", () => {
  expect(backUpAndRestore(storeMessage(message))).toEqual(message);
});

test("the service tells anew how a call went", () => {
  const info = { outcome: "missed", startedBy: "anna", group: false } as const;
  const call = { callId: "k1", video: true };
  const entry = makeMessage("call-k1", 100, { kind: "call", call: { ...call, info } });
  expect(backUpAndRestore(storeMessage(entry))?.call).toEqual(call);
});

test("what is damaged reads as empty, and the rest stays", () => {
  const damaged = {
    ...storeMessage(message),
    status: "QUEUED",
    mentionsJson: '["ben",5]',
    attachmentsJson: "[{}]",
    reactionsJson: '{"👍":[],"__proto__":["ben"]}',
    readByJson: "no JSON",
    richJson: JSON.stringify({
      title: "Post",
      poll: 5,
      gif: { provider: "tenor", id: "g", url: "javascript:alert(1)", width: 1, height: 1 },
      embeds: [{ title: "News", url: "http://a.example" }],
    }),
  };
  expect(backUpAndRestore(damaged)).toEqual({
    ...message,
    status: "RECEIVED",
    mentions: [],
    mentionAll: false,
    attachments: [],
    reactions: {},
    readBy: [],
    rich: { title: "Post" },
  });
});

test("unreadable messages don't come back", () => {
  expect(backUpAndRestore({ ...storeMessage(message), kind: "undecryptable" })).toBeNull();
});
