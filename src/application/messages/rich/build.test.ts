/*
 * Runs two tables, one through the builder and one through its plain-text fallback. The first
 * completes each payload fragment with a type and expects the exact rich object, or null when no
 * part of it survives. The second starts from finished rich objects and checks the one string that
 * stands in for them. Both tables share the GIF fixture, so changing it moves rows in each.
 */
import { expect, test } from "vitest";
import type { MessagePayload } from "../../../../contract/messages/message-payload";
import type { RichContent } from "../rich-content";
import { buildRichContent, richFallbackText } from "./build";

/**
 * The hash is 64 characters long because the custom sticker row swaps in a short one and expects
 * null for it.
 */
const emoji = { id: "emj_1", orgId: "o1", name: "wave", sha256: "a".repeat(64), animated: false };
const gif = {
  provider: "tenor",
  id: "g",
  url: "https://media.tenor.com/a.gif",
  width: 1,
  height: 1,
} as const;
const origin = { place: "Friends" };

test.each<[string, Partial<MessagePayload>, RichContent | null]>([
  ["nothing but text", { text: "Hi" }, null],
  [
    "parts without a value",
    { title: " ", tags: ["no tag"], animoji: "", contact: { name: "", phones: [], emails: [] } },
    null,
  ],
  [
    "a forum post",
    { title: " My\nday ", tags: ["a", "a", "b c", "d"] },
    { title: "My day", tags: ["a", "d"] },
  ],
  [
    "emoji that the text names",
    { text: "Hi :wave:", customEmoji: [emoji, { ...emoji, name: "bye" }] },
    { customEmoji: [emoji] },
  ],
  ["a sticker with a false hash", { customSticker: { ...emoji, sha256: "x" } }, null],
  ["a GIF", { gif }, { gif }],
  ["a GIF from anywhere", { gif: { ...gif, url: "https://a.example/a.gif" } }, null],
  ["the origin of what isn't forwarded", { origin }, null],
  [
    "a forwarded message",
    { origin, forwarded: true },
    { origin: { place: "Friends", at: null, conversationId: null, messageId: null } },
  ],
])("%s", (_, payload, rich) => {
  // toEqual treats a key that is undefined like one that is missing, so these rows don't tell the
  // two apart.
  expect(buildRichContent({ type: "text", ...payload })).toEqual(rich);
});

test.each<[RichContent, string]>([
  [{ contact: { name: "Ben", phones: [], emails: [], userId: "u1", username: "ben" } }, "👤 Ben (@ben)"],
  [{ contact: { name: "Ben", phones: ["1"], emails: ["a@b"] } }, "👤 Ben\n1\na@b"],
  [{ location: { lat: 1, lon: 2, label: "Home" } }, expect.stringMatching(/^📍 Home\nhttps:\S+$/)],
  [{ sticker: { pack: "work", id: "lgtm" } }, "👍 LGTM"],
  [{ sticker: { pack: "new", id: "lgtm" } }, "Sticker"],
  [{ gif }, gif.url],
  [{ animoji: "🎉" }, "🎉"],
  [{ title: "Post" }, ""],
])("%j in plain text", (rich, text) => {
  // toEqual also honours the matcher that the location row passes as its text, which toBe would
  // not.
  expect(richFallbackText(rich)).toEqual(text);
});
