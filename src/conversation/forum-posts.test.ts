import { expect, test } from "vitest";
import type { LocalMessage } from "../application/messages/local-message";
import { makeMessage } from "../testing/local-message";
import {
  filterForumPosts,
  forumPostBody,
  forumPostTitle,
  joinForumPost,
  rankForumPosts,
  splitGuidelines,
  topReaction,
} from "./forum-posts";

test.each<[string | undefined, string, string, string]>([
  ["Sowing dates", "Sowing dates\n\nStart in March.", "Sowing dates", "Start in March."],
  [undefined, "\n First line \nSecond", "First line", "\n First line \nSecond"],
  [undefined, "", "", ""],
  ["Title", "Something else", "Title", "Something else"],
])("a post with the title %j and the text %j", (title, text, shownTitle, body) => {
  const post = makeMessage("1", 1, { text, rich: title ? { title } : null });
  expect(forumPostTitle(post)).toBe(shownTitle);
  expect(forumPostBody(post)).toBe(body);
});

test.each([
  ["Sowing dates\n\nStart in April.", "Sowing dates"],
  ["Planting dates\n\nStart in March.", "Planting dates"],
  ["Sowing dates and places", "Sowing dates and places"],
])("a post that was edited to %j goes by its first line", (text, title) => {
  expect(forumPostTitle(makeMessage("1", 1, { text, editedAt: 2, rich: { title: "Sowing dates" } }))).toBe(
    title,
  );
});

test("a post's title stands over its text", () => {
  expect([joinForumPost(" A ", " B "), joinForumPost("A", " ")]).toEqual(["A\n\nB", "A"]);
});

const tagged = (id: string, sortTs: number, tags: string[], given: Partial<LocalMessage> = {}) =>
  makeMessage(id, sortTs, { rich: { title: `Post ${id}`, tags }, ...given });

test("posts are ranked by their last reply, also by one that only the service knows", () => {
  const messages = [
    tagged("a", 1, ["x"]),
    tagged("b", 2, ["x", "y"]),
    tagged("c", 3, [], { deleted: true }),
    tagged("d", 4, ["y"]),
    makeMessage("r1", 9, { threadRootId: "a" }),
    makeMessage("r2", 99, { threadRootId: "d", deleted: true }),
  ];
  const threads = new Map([["b", { replyCount: 5, lastReplyTs: 50 }]]);
  const posts = rankForumPosts(messages, threads, "latest");
  expect(posts.map(({ root, replies }) => [root.id, replies])).toEqual([
    ["b", 5],
    ["a", 1],
    ["d", 0],
  ]);
  expect(rankForumPosts(messages, threads, "newest").map(({ root }) => root.id)).toEqual(["d", "b", "a"]);

  const found = (words: string, tags: string[], matchAll = false) =>
    filterForumPosts(posts, { words, tags, matchAll }).map(({ root }) => root.id);
  expect(found(" POST a ", [])).toEqual(["a"]);
  expect(found("", ["x", "y"])).toEqual(["b", "a", "d"]);
  expect(found("", ["x", "y"], true)).toEqual(["b"]);
});

test("the emoji that most people gave stands for a post", () => {
  expect(topReaction({ reactions: { "🎉": ["a", "b"], "❤️": ["a", "b", "b"], "👀": ["c"] } })).toEqual([
    "❤️",
    2,
  ]);
  expect(topReaction({ reactions: {} })).toBeNull();
});

test("long guidelines begin with three lines", () => {
  expect(splitGuidelines("a\nb\nc\nd")).toEqual({ short: "a\nb\nc", isCut: true });
  expect(splitGuidelines("\na\nb\n")).toEqual({ short: "a\nb", isCut: false });
});
