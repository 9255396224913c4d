import { expect, test } from "vitest";
import type { RichContent } from "../../application/messages/rich-content";
import { makeMessage } from "../../testing/local-message";
import { takesWords } from "./text-message";

const poll = { question: "Tea?", options: [], multi: false };

test.each<[string, string, RichContent | null, boolean]>([
  ["a text", "Tea?", null, true],
  ["a text with a link", "https://a.example", { link: { url: "https://a.example" } }, true],
  ["a poll", "📊 Tea?", { poll }, false],
  ["a sticker", "Sticker", { sticker: { pack: "a", id: "b" } }, false],
  ["a place", "Location", { location: { lat: 1, lon: 1 } }, false],
  ["a picture", "", null, true],
])("the words of %s can be edited: %#", (_, text, rich, expected) => {
  expect(takesWords(makeMessage("m", 1, { text, rich }))).toBe(expected);
});
