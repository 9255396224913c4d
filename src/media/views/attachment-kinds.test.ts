/*
 * Checks the rules that decide how a message shows its files: the kind by type, the rows of an
 * album, whether a picture loads unasked, and the box kept free for it.
 */
import { expect, test } from "vitest";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { albumExtraCount, albumRows, attachmentKind, mayLoadItself, pictureBox } from "./attachment-kinds";

const file = (mime: string, more: Partial<AttachmentRef> = {}): AttachmentRef => {
  return { id: "a", name: "a", mime, size: 1, key: "", nonce: "", sha256: "", ...more };
};

test.each([
  ["voice", file("AUDIO/webm;codecs=opus", { voice: true })],
  // Only a sound can be a voice message, whatever the sender says.
  ["image", file("image/png", { voice: true })],
  ["video", file("video/mp4")],
  ["audio", file("audio/mpeg")],
  // What could run something is never shown.
  ["file", file("image/svg+xml")],
  ["file", file("text/html")],
])("shows as %s", (kind, ref) => {
  expect(attachmentKind(ref)).toBe(kind);
});

// Six photos draw four places in two rows and leave two over; three are the exception, with one
// alone above a pair.
test.each([
  [1, [[0]], 0],
  [2, [[0, 1]], 0],
  [3, [[0], [1, 2]], 0],
  [
    6,
    [
      [0, 1],
      [2, 3],
    ],
    2,
  ],
])("an album of %i", (count, rows, extra) => {
  expect(albumRows(count)).toEqual(rows);
  expect(albumExtraCount(count)).toBe(extra);
});

test("a large picture loads itself only with a preview", () => {
  // More than the 10,485,760 bytes that may load unasked, so only the preview can make the
  // difference.
  const large = file("image/png", { size: 12_000_000 });
  const thumbnail = { ...large, mime: "image/webp" as const, size: 900 };
  expect(mayLoadItself(large, true)).toBe(false);
  expect(mayLoadItself({ ...large, thumbnail }, true)).toBe(true);
  expect(mayLoadItself({ ...large, thumbnail }, false)).toBe(false);
});

// The first is scaled by 440 / 4400 = 0.1. The second shrinks by 340 / 6000 to 34 × 340 and is
// widened to 120; the third would be 4 high and is raised to 64. Without a size, the usual box is
// taken.
test.each([
  [
    { w: 4400, h: 2200 },
    { width: 440, height: 220 },
  ],
  [
    { w: 600, h: 6000 },
    { width: 120, height: 340 },
  ],
  [
    { w: 6000, h: 60 },
    { width: 440, height: 64 },
  ],
  [{}, { width: 320, height: 240 }],
])("%o has its place before it has come", (size, box) => {
  expect(pictureBox(size)).toEqual(box);
});
