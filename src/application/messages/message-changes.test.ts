import { expect, test } from "vitest";
import { makeMessage } from "../../testing/local-message";
import type { LocalMessage } from "./local-message";
import {
  applyDelete,
  applyEdit,
  withDeliveredTo,
  withPinned,
  withReaction,
  withReadBy,
} from "./message-changes";

const message = makeMessage("m1", 100, { mentions: ["ben"], rich: { title: "Post" } });
const sent = makeMessage("m2", 100, { outgoing: true });

test("only the sender edits, and only what isn't deleted", () => {
  const edit = { type: "edit", text: "New" };
  expect(applyEdit(message, "anna", edit, 200)).toEqual({ ...message, text: "New", editedAt: 200 });
  expect(applyEdit(message, "anna", { ...edit, mentions: ["cleo", "cleo"] }, 200)?.mentions).toEqual([
    "cleo",
  ]);
  expect(applyEdit(message, "ben", edit, 200)).toBeNull();
  expect(applyEdit({ ...message, deleted: true }, "anna", edit, 200)).toBeNull();
});

test("others delete a message only where there are moderators", () => {
  expect(applyDelete(message, "ben")).toBeNull();
  const deleted = { ...message, deleted: true, text: "", attachments: [], rich: null };
  expect(applyDelete(message, "ben", true)).toEqual(deleted);
  expect(applyDelete(message, "anna")).toEqual(deleted);
});

test("a reaction is given once, and the last one taken back removes the emoji", () => {
  const liked = withReaction(message, "ben", "👍", true);
  expect(liked.reactions).toEqual({ "👍": ["ben"] });
  expect(withReaction(liked, "ben", "👍", true)).toBe(liked);
  expect(withReaction(message, "ben", "👍", false)).toBe(message);
  expect(withReaction(withReaction(liked, "cleo", "👍", true), "ben", "👍", false).reactions).toEqual({
    "👍": ["cleo"],
  });
  expect(withReaction(liked, "ben", "👍", false).reactions).toEqual({});
  // Some keyboards leave out the mark that asks for a picture.
  const loved = withReaction(withReaction(message, "ben", "❤️", true), "cleo", "❤", true);
  expect(loved.reactions).toEqual({ "❤️": ["ben", "cleo"] });
  expect(withReaction(loved, "ben", "❤", false).reactions).toEqual({ "❤️": ["cleo"] });
  const apart = { ...message, reactions: { "❤️": ["ben"], "❤": ["ben", "cleo"] } };
  expect(withReaction(apart, "ben", "❤️", false).reactions).toEqual({ "❤️": ["cleo"] });
  // An emoji is any text that others send.
  expect(withReaction(message, "ben", "constructor", true).reactions.constructor).toEqual(["ben"]);
});

test("a pin that stands already changes nothing", () => {
  const pinned = withPinned(message, true);
  expect(pinned.pinned).toBe(true);
  expect(withPinned(pinned, true)).toBe(pinned);
});

test.each<[Partial<LocalMessage>, LocalMessage["status"], string[]]>([
  [{ status: "SENT" }, "READ", ["ben"]],
  [{ status: "READ", readBy: ["cleo"] }, "READ", ["cleo", "ben"]],
  [{ status: "READ", readBy: ["ben"] }, "READ", ["ben"]],
  [{ status: "SENDING", serverTs: null }, "SENDING", []],
  [{ status: "FAILED", serverTs: null }, "FAILED", []],
  [{ status: "HELD", serverTs: null }, "HELD", []],
])("%j, read by Ben, becomes %s", (given, status, readBy) => {
  expect(withReadBy({ ...sent, ...given }, "ben")).toMatchObject({ status, readBy });
});

test.each([
  ["SENDING", "DELIVERED"],
  ["SENT", "DELIVERED"],
  ["READ", "READ"],
] as const)("%s, delivered, becomes %s", (before, after) => {
  const delivered = withDeliveredTo({ ...sent, status: before }, "ben");
  expect(delivered).toMatchObject({ status: after, deliveredTo: ["ben"] });
  expect(withDeliveredTo(delivered, "ben")).toBe(delivered);
});
