import * as v from "valibot";
import { expect, test } from "vitest";
import { MessagePayload } from "./message-payload";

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
  expect(v.is(MessagePayload, { type: "text", ...given })).toBe(false);
});
