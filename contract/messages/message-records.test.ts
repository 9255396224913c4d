/*
 * Checks the schemas for stored messages, their pages and the delivery queue. A queue item is
 * refused whole if one part is bad, and the header schema then recovers enough from the same item
 * to show where it belongs.
 */
import * as v from "valibot";
import { describe, expect, it, vi } from "vitest";
import { makeMessageRecords } from "../../src/testing/message-records";
import { MessagePage, QueueItem, QueueItemHeader, ServerMessage } from "./message-records";

const [message] = makeMessageRecords(1);

describe("a stored message", () => {
  it("needs a sender's device, which may be null", () => {
    // Both members are taken out, but just the device's absence is an error: once it is back as
    // null, the missing `importedBy` is read as null.
    const { senderDeviceId: _, importedBy: __, ...rest } = { ...message };
    expect(v.is(ServerMessage, rest)).toBe(false);
    expect(v.parse(ServerMessage, { ...rest, senderDeviceId: null }).importedBy).toBeNull();
  });

  it.each([[{ cls: "notice" }], [{ payload: [] }], [{ serverTs: "1" }]])("fails with %j", (members) => {
    expect(v.is(ServerMessage, { ...message, ...members })).toBe(false);
  });

  it("comes in pages whose cursor may be missing", () => {
    const page = { messages: makeMessageRecords(3), changes: [], more: true };
    expect(v.parse(MessagePage, page)).toStrictEqual(page);
    // The cursor may be absent, but one that is there needs a `serverTs` of at least 1.
    expect(v.is(MessagePage, { ...page, nextCursor: { serverTs: 0, id: "m" } })).toBe(false);
  });
});

describe("a queue item", () => {
  const item = {
    id: 7,
    kind: "message",
    conversationId: "c",
    messageId: "m",
    senderUserId: "u",
    senderDeviceId: "d",
    createdAt: 1,
    expiresAt: 2,
    payload: { event: message },
  };

  it("fails as a whole with an invalid part", () => {
    expect(v.parse(QueueItem, item)).toStrictEqual(item);
    expect(v.is(QueueItem, { ...item, payload: { event: { ...message, id: 1 } } })).toBe(false);
    // The payload's members may be left out, but null is not the same as absent here.
    expect(v.is(QueueItem, { ...item, payload: { nonce: null } })).toBe(false);
    expect(v.is(QueueItem, { ...item, kind: "typing" })).toBe(false);
  });

  it("still tells its place when it can't be read", () => {
    // An unreadable `createdAt` falls back to the current time, so the clock has to stand still
    // for an exact comparison.
    vi.useFakeTimers({ now: 5_000 });
    const { senderDeviceId: _, ...broken } = { ...item, kind: "typing", createdAt: "soon", expiresAt: null };
    expect(v.parse(QueueItemHeader, broken)).toStrictEqual({
      id: 7,
      kind: "typing",
      conversationId: "c",
      messageId: "m",
      senderUserId: "u",
      senderDeviceId: "",
      createdAt: 5_000,
      expiresAt: 0,
    });
    vi.useRealTimers();
    // The ids have no fallback, so an empty one makes even the header fail.
    expect(v.is(QueueItemHeader, { ...broken, messageId: "" })).toBe(false);
  });
});
