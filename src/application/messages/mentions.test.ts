import { expect, test } from "vitest";
import { findMentionQuery, isRichOnly, parseMentions } from "./mentions";

const members = [
  { id: "me", username: "me" },
  { id: "anna", username: "Anna" },
  { id: "dot", username: "b.c." },
  { id: "far", username: "ben:other.example" },
];

test.each([
  ["no names", [], false],
  ["@anna, @ANNA and (@anna)", ["anna"], false],
  ["Ask @ben:other.example or @anna", ["far", "anna"], false],
  ["Thanks @anna. And @b.c. too", ["anna", "dot"], false],
  ["mail@anna or x.@anna or @@anna", [], false],
  ["@me and @nobody", [], false],
  ["@Everyone!", [], true],
  ["Good morning @everyone.", [], true],
])("%s", (text, ids, all) => {
  expect(parseMentions(text, members, true, "me")).toEqual({ ids, all });
  expect(parseMentions(text, members, false, "me")).toEqual({ ids, all: false });
});

test.each([
  ["@", 1, { start: 0, query: "" }],
  ["Ask (@An", 8, { start: 5, query: "an" }],
  ["Ask @An now", 6, { start: 4, query: "a" }],
  ["Ask @Jö", 7, { start: 4, query: "jö" }],
  ["mail@an", 7, null],
  ["@an ", 4, null],
  [`@${"a".repeat(25)}`, 26, null],
])("writing %j up to %i", (text, caret, query) => {
  expect(findMentionQuery(text, caret)).toEqual(query);
});

test("a post's title leaves its text a text; a GIF doesn't", () => {
  expect(isRichOnly(null)).toBe(false);
  expect(isRichOnly({ title: "Post", tags: ["a"] })).toBe(false);
  expect(isRichOnly({ animoji: "🎉" })).toBe(true);
});
