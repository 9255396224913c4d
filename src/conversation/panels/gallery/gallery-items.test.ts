/*
 * Checks how files and links are gathered from messages given oldest first: repeats are merged
 * into their latest place, and results run from newest to oldest.
 */
import { expect, test } from "vitest";
import type { AttachmentRef } from "../../../../contract/messages/attachment-ref";
import { makeMessage } from "../../../testing/local-message";
import { collectConversationLinks, collectConversationMedia } from "./gallery-items";

/**
 * All names end in .bin, so the kind has to come from the type. Fields in given win over the
 * defaults.
 */
const file = (id: string, mime: string, given: Partial<AttachmentRef> = {}): AttachmentRef => {
  return { id, name: `${id}.bin`, mime, size: 1, key: "", nonce: "", sha256: "", ...given };
};

test("each file stands once, where it was sent last, among those of its kind", () => {
  const photo = file("photo", "image/png");
  const { media, files } = collectConversationMedia([
    makeMessage("m1", 1, { attachments: [photo, file("film", "video/mp4")] }),
    makeMessage("m2", 2, { attachments: [file("notes", "text/html"), photo] }),
    makeMessage("m3", 3, { attachments: [file("voice", "audio/webm", { voice: true })] }),
    makeMessage("m4", 4, { attachments: [file("gone", "image/png")], deleted: true }),
  ]);
  // The photo was sent in m1 and m2 and counts for m2, which puts it before the film. The voice
  // message and the deleted picture appear in neither list.
  expect(media.map(({ ref, messageId }) => [ref.id, messageId])).toEqual([
    ["photo", "m2"],
    ["film", "m1"],
  ]);
  expect(files.map(({ ref }) => ref.id)).toEqual(["notes"]);
});

test("addresses come without the sentence around them, the newest first", () => {
  const links = collectConversationLinks([
    makeMessage("m1", 1, { text: "See https://www.example.org/a. And (https://example.com/b)!" }),
    makeMessage("m2", 2, { text: "Again: https://www.example.org/a, and ftp://no.example" }),
  ]);
  expect(links.map(({ url, domain, messageId }) => [url, domain, messageId])).toEqual([
    ["https://www.example.org/a", "example.org", "m2"],
    ["https://example.com/b", "example.com", "m1"],
  ]);
});
