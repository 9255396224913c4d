import { expect, test } from "vitest";
import { wordsForMark } from "./unread-marker";

test.each([
  [{ unread: 0, mentions: 0, muted: false }, ""],
  [{ unread: 5, mentions: 0, muted: true }, "5 unread, muted"],
  [{ unread: 5, mentions: 1, muted: true }, "5 unread, 1 mention, muted"],
])("%o is read out as %j", (news, words) => {
  expect(wordsForMark(news)).toBe(words);
});
