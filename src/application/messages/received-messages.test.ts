import { expect, test } from "vitest";
import { callEntryMessage, messageFromPayload, newerVersionRecord } from "./received-messages";

const item = {
  messageId: "m1",
  conversationId: "c1",
  senderUserId: "anna",
  senderDeviceId: "phone",
  createdAt: 900,
  payload: { sentAt: 400 },
};

test("a message takes its place by the server's time and keeps the sender's", () => {
  const payload = { type: "text", text: "Hi", replyTo: "m0", title: " A  post ", forwarded: true };
  expect(messageFromPayload(payload, item, true, 500, { ids: ["ben"], all: false })).toEqual({
    id: "m1",
    conversationId: "c1",
    senderUserId: "anna",
    senderDeviceId: "phone",
    outgoing: true,
    kind: "text",
    text: "Hi",
    replyToId: "m0",
    threadRootId: null,
    mentions: ["ben"],
    mentionAll: false,
    attachments: [],
    sentAt: 400,
    serverTs: 500,
    sortTs: 500,
    status: "SENT",
    errorText: null,
    editedAt: null,
    deleted: false,
    pinned: false,
    reactions: {},
    readBy: [],
    deliveredTo: [],
    call: null,
    rich: { title: "A post" },
    forwarded: true,
  });
});

test("calls and unreadable messages get records of their own", () => {
  expect(callEntryMessage(item, false, "k1", true, 500)).toMatchObject({
    id: "call-k1",
    kind: "call",
    text: "Video call",
    call: { callId: "k1", video: true },
    status: "RECEIVED",
  });
  expect(newerVersionRecord(item, "unreadable payload")).toMatchObject({
    id: "m1",
    kind: "undecryptable",
    text: expect.stringContaining("newer version"),
    errorText: "unreadable payload",
    sortTs: 900,
  });
});

test("a title without a text is what a message says, wherever it is shown", () => {
  const said = (payload: object) =>
    messageFromPayload({ type: "text", ...payload }, item, false, 500, { ids: [], all: false }).text;
  expect([said({ title: "News" }), said({ title: "News", text: " " })]).toEqual(["News", "News"]);
  expect(said({ title: "News", text: "It rains" })).toBe("It rains");
});
