import { expect, test } from "vitest";
import { makeMessage } from "../../testing/local-message";
import type { LocalMessage } from "./local-message";
import { filterThreadsByTitle, listThreadActivity, listThreadsFromMessages, threadTitleOf } from "./threads";

function reply(id: string, sortTs: number, threadRootId: string, given: Partial<LocalMessage> = {}) {
  return makeMessage(id, sortTs, { threadRootId, ...given });
}

test.each([
  [" Plans ", "Text", "Plans"],
  ["  ", "\n \n  Third line  \nmore", "Third line"],
  [undefined, `${"a".repeat(119)}🐑`, "a".repeat(119)],
  [undefined, " \n", "Attachment"],
])("the title %j over %j reads %j", (title, text, shown) => {
  expect(threadTitleOf(title, text, "Attachment")).toBe(shown);
});

test("threads are listed by their last answer, without what was deleted", () => {
  const messages = [
    makeMessage("old", 1, { text: "Lunch?" }),
    makeMessage("gone", 2, { deleted: true }),
    makeMessage("new", 3, { text: "Dinner?", outgoing: true }),
    makeMessage("quiet", 4),
    reply("r1", 10, "old"),
    reply("r2", 30, "new"),
    reply("r3", 20, "new"),
    reply("r4", 40, "old", { deleted: true }),
    reply("r5", 50, "gone"),
    reply("r6", 60, "elsewhere"),
  ];
  const threads = listThreadsFromMessages(messages);
  expect(threads).toEqual([
    { rootId: "new", title: "Dinner?", senderId: "anna", outgoing: true, replies: 2, lastReplyTs: 30 },
    { rootId: "old", title: "Lunch?", senderId: "anna", outgoing: false, replies: 1, lastReplyTs: 10 },
  ]);
  expect(filterThreadsByTitle(threads, " LUNCH ").map(({ rootId }) => rootId)).toEqual(["old"]);
  expect(filterThreadsByTitle(threads, " ")).toHaveLength(2);
});

test("the user's threads stand first where there is news", () => {
  const own = { outgoing: true, senderUserId: "me" };
  const roots = [makeMessage("mine", 1, own), makeMessage("followed", 2), makeMessage("strange", 3)];
  const replies = [
    reply("r1", 10, "mine"),
    reply("r2", 20, "mine"),
    reply("r3", 11, "answered"),
    reply("r4", 40, "answered", own),
    reply("r5", 30, "followed"),
    reply("r6", 50, "strange"),
  ];
  const activity = listThreadActivity(
    replies,
    new Map(roots.map((root) => [root.id, root])),
    new Map([["mine", 10]]),
    new Set(["followed"]),
  );
  expect(activity.map(({ rootId, replies, unseen }) => [rootId, replies, unseen])).toEqual([
    ["followed", 1, 1],
    ["mine", 2, 1],
    ["answered", 2, 0],
  ]);
  expect(activity[2]).toMatchObject({
    root: null,
    lastReplyAt: 40,
    lastReplierId: "me",
    conversationId: "c1",
  });
});
