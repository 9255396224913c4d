/*
 * Checks how payloads are read, refused and written, and how mentions and file names are tidied
 * afterwards. The first two tables run the schema directly; the later tests go through the
 * functions around it, which also turn broken JSON into null.
 */
import * as v from "valibot";
import { expect, test } from "vitest";
import {
  attachmentsFromPayload,
  MessagePayload,
  mentionsFromPayload,
  parseMessagePayload,
  serializeMessagePayload,
} from "./message-payload";

/**
 * The least that the schema takes for a file, so a case can spoil one member and leave the rest
 * valid.
 */
const file = { id: "f1", name: "a.png", mime: "image/png", size: 3, key: "k", nonce: "n", sha256: "h" };
const contact = { name: "Anna", phones: [], emails: [] };

test.each([
  ["null counts as absent", { replyTo: null, webhook: null }, {}],
  ["unknown members are dropped", { colour: "red" }, {}],
  ["lists of a contact may be left out", { contact: { name: "Anna" } }, { contact }],
  [
    "a bad preview costs only itself",
    { attachments: [{ ...file, thumbnail: { ...file, size: 0 } }] },
    { attachments: [file] },
  ],
  ["bots' boxes are read later", { embeds: [1, null] }, { embeds: [1, null] }],
  [
    "any case of https will do",
    { link: { url: "HTTPS://a.example" } },
    { link: { url: "HTTPS://a.example" } },
  ],
])("%s", (_, given, read) => {
  // The thumbnail of size 0 is below its minimum of 1 and is dropped, while the file around it
  // stays.
  expect(v.parse(MessagePayload, { type: "text", ...given })).toEqual({ type: "text", ...read });
});

test.each([
  ["a text that is too long", { text: "a".repeat(100_001) }],
  ["an empty id", { replyTo: "" }],
  ["a link that is no web page", { link: { url: "ftp://a.example" } }],
  ["a link with something behind it", { link: { url: "https://a.example b" } }],
  ["a chunk size beyond the format", { attachments: [{ ...file, chunk: 1023 }] }],
  ["null in place of a contact's list", { contact: { ...contact, phones: null } }],
  ["a place off the globe", { location: { lat: 91, lon: 0 } }],
])("%s refuses the payload", (_, given) => {
  // The numbers lie just past their limits: 100,001 characters, a chunk of 1023 bytes, a latitude
  // of 91. A contact's list may be absent, but its default doesn't stand in for null.
  expect(v.is(MessagePayload, { type: "text", ...given })).toBe(false);
});

test.each([
  ["no JSON", "{"],
  ["no object", "[]"],
  ["no type", "{}"],
  ["nesting without end", `{"type":"text","webhook":${"[".repeat(100)}${"]".repeat(100)}}`],
])("%s is no payload", (_, json) => {
  // The schema takes anything as `webhook`, so the 100 nested arrays have to be stopped by the
  // checks that run before it.
  expect(parseMessagePayload(json)).toBeNull();
});

test("what is written leaves out what has no value, and reads back the same", () => {
  const json = serializeMessagePayload({
    type: "reaction",
    target: "m1",
    emoji: "👍",
    add: undefined,
    text: null,
  });
  expect(JSON.parse(json)).toEqual({ type: "reaction", target: "m1", emoji: "👍" });
  // `false` has to survive the writing: an absent `add` means that the reaction is added, so
  // dropping it would turn a removal around.
  const taken = { type: "reaction", target: "m1", emoji: "👍", add: false };
  expect(parseMessagePayload(serializeMessagePayload(taken))).toEqual(taken);
});

test.each([
  ["GROUP", true, true],
  ["GROUP", false, false],
  ["DM", true, false],
  [null, true, false],
] as const)("everybody in a %s, confirmed: %s, is mentioned: %s", (type, isConfirmed, all) => {
  // The blank id and the one of 65 characters are dropped, and the second "anna" is merged with
  // the first.
  const mentions = ["anna", " ", "ben", "anna", "x".repeat(65)];
  const read = mentionsFromPayload({ type: "text", mentions, mentionAll: true }, isConfirmed, type);
  expect(read).toEqual({ ids: ["anna", "ben"], all });
});

test("a message keeps its first 20 files, under names that show what they are", () => {
  // In turn: a sign that reverses the text, a name with nothing visible, one that is too long, and
  // one whose emoji straddles the cut. The sheep takes units 200 and 201, so a cut at 200 would
  // leave half of it; that half goes too, and 199 letters remain.
  const names = ["invoice\u202Egnp.exe", " \u200B\u200F", "a".repeat(300), `${"a".repeat(199)}🐑.png`];
  const attachments = Array.from({ length: 25 }, (_, index) => ({ ...file, name: names[index] ?? "b.png" }));
  const kept = attachmentsFromPayload({ type: "text", attachments });
  expect(kept).toHaveLength(20);
  expect(kept.slice(0, 4).map(({ name }) => name)).toEqual([
    "invoicegnp.exe",
    "file",
    "a".repeat(200),
    "a".repeat(199),
  ]);
});
