// @vitest-environment node
import { expect, test } from "vitest";
import { isRiskyFileName, safeAttachmentName } from "./file-names";
import { normalizeAttachmentMime, sniffAttachmentMime } from "./file-types";
import { prepareUploadFile } from "./transfers/prepare-upload-file";

/**
 * Takes one byte from each character, so the rows write raw bytes as escapes up to \xff; a higher
 * code would wrap round to its lowest eight bits.
 */
const bytes = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0));

// The rows also pin the order of the checks: \xff\xf1 fits the patterns of both AAC and MPEG, and
// AAC is tried first. BMP needs 14 bytes, so the 12 of "BM too short" fall through to the declared
// type. An isom brand isn't in the table, so a declared audio/mp4 decides there.
test.each([
  ["\xff\xd8\xff\xe0", "", "image/jpeg"],
  ["\x89PNG\r\n\x1a\n", "", "image/png"],
  ["GIF89a", "", "image/gif"],
  ["RIFF\n\n\n\nWEBP", "", "image/webp"],
  ["RIFF\n\n\n\nWAVE", "", "audio/wav"],
  ["BM1234567890ab", "", "image/bmp"],
  ["BM too short", "text/plain", "text/plain"],
  ["\0\0\0\x18ftypavis", "", "image/avif"],
  ["\0\0\0\x18ftypmif1", "", "image/heic"],
  ["\0\0\0\x18ftypM4A ", "", "audio/mp4"],
  ["\0\0\0\x18ftypisom", "audio/mp4", "audio/mp4"],
  ["\0\0\0\x18ftypqt  ", "", "video/quicktime"],
  ["\0\0\0\x18ftypisom", "", "video/mp4"],
  ["\x1a\x45\xdf\xa3", "audio/webm", "audio/webm"],
  ["\x1a\x45\xdf\xa3", "", "video/webm"],
  ["\xff\xf1", "", "audio/aac"],
  ["\xff\xfb", "", "audio/mpeg"],
  ["ID3", "", "audio/mpeg"],
  ["OggS", "", "audio/ogg"],
  ["%PDF-1.7", "image/png", "application/pdf"],
  ["something", "image/png", "application/octet-stream"],
  ["<svg>", "image/svg+xml", "application/octet-stream"],
  ["<script>", "text/html;charset=utf-8", "application/octet-stream"],
  ["notes", "text/plain", "text/plain"],
  ["notes", "", "application/octet-stream"],
])("%j declared as %j is %s", (start, declared, type) => {
  expect(sniffAttachmentMime(bytes(start), declared)).toBe(type);
});

test("nothing that could run a script in the page keeps its type", () => {
  const types = ["IMAGE/PNG", "image/svg+xml", "text/html", "application/pdf", "application/xhtml+xml", ""];
  const opaque = "application/octet-stream";
  // Only the first passes, as the lookup is done in lower case. PDF is recognised by its bytes,
  // yet isn't among the types that are shown.
  expect(types.map(normalizeAttachmentMime)).toEqual(["image/png", opaque, opaque, opaque, opaque, opaque]);
});

// The long name has 135 characters: its ending takes 5 of the 120 allowed, which leaves 115 for
// the rest. Of ". . " nothing remains, so it gets the fallback name.
test.each([
  ["a/b\\c:d", "c_d"],
  ["..\\..\\Windows\\notes.txt", "notes.txt"],
  ["..hidden", "hidden"],
  [". . ", "file"],
  ["photo\u202egnp.exe", "photognp.exe"],
  ["line\nbreak\u2028s?.txt", "linebreaks_.txt"],
  [`${"x".repeat(130)}.jpeg`, `${"x".repeat(115)}.jpeg`],
  ["x".repeat(130), "x".repeat(120)],
])("%j is saved as %j", (name, safe) => {
  expect(safeAttachmentName(name)).toBe(safe);
});

test("what the system would run is told by its name, however it is written", () => {
  // The zero-width space goes before the ending is tested, and the pattern itself allows dots and
  // blanks behind it.
  const risky = ["setup.EXE", "page.htm", "setup.exe. ", "setup.exe\u200b", "photo.jpg.js"];
  expect(risky.filter(isRiskyFileName)).toEqual(risky);
  // A bare "exe" has no dot, and only the last ending counts.
  expect(["photo.jpg", "exe", "my.exe.txt"].filter(isRiskyFileName)).toEqual([]);
});

test("a chosen file changes only where its name or type was wrong", async () => {
  const picture = new File([bytes("GIF89a")], "a.gif", { type: "image/gif", lastModified: 5 });
  // The very same object comes back, not an equal copy.
  expect(await prepareUploadFile(picture)).toBe(picture);
  const claimed = new File([bytes("%PDF-")], "a:b.png", { type: "image/png", lastModified: 5 });
  const { name, type, size, lastModified } = await prepareUploadFile(claimed);
  // The first 5 is the length of "%PDF-", the second the time carried over. The name keeps its
  // .png though the type has changed.
  expect([name, type, size, lastModified]).toEqual(["a_b.png", "application/pdf", 5, 5]);
});
