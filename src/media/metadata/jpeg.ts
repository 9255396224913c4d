/** A JPEG is a row of segments, in which the picture itself comes last. */
import { startsWith } from "../../../contract/pictures/letters";
import { onlyTurn } from "./exif";

const EXIF = "Exif\0\0";
const SCAN = 0xda;
const END = 0xd9;
const COMMENT = 0xfe;
const APP1 = 0xe1;
const APP2 = 0xe2;
/** Says how the colours are stored. */
const APP14 = 0xee;
const APP15 = 0xef;

/** Its parts without those that tell of more than the picture. A damaged rest stays as it is. */
export function cleanJpeg(bytes: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer>[] {
  const parts = [bytes.subarray(0, 2)];
  for (let at = 2; ; ) {
    const marker = bytes[at] === 0xff ? (bytes[at + 1] ?? 0) : 0;
    // Phones put more pictures, and films, behind the first one, each with a place and a time of its own.
    if (marker === END) return [...parts, bytes.subarray(at, at + 2)];
    const content = at + 4;
    const end = at + 2 + (bytes[at + 2] ?? 0) * 256 + (bytes[at + 3] ?? 0);
    if (marker === 0 || end < content || end > bytes.length) return [...parts, bytes.subarray(at)];
    const next = marker === SCAN ? endOfScan(bytes, end) : end;
    if (!isPrivate(marker, bytes.subarray(content, end))) parts.push(bytes.subarray(at, next));
    else if (marker === APP1 && startsWith(bytes, EXIF, content)) {
      const turn = onlyTurn(bytes.subarray(content + EXIF.length, end));
      if (turn) parts.push(exifSegment(turn));
    }
    at = next;
  }
}

function isPrivate(marker: number, content: Uint8Array): boolean {
  if (marker === APP2) return !startsWith(content, "ICC_PROFILE\0");
  return marker === COMMENT || (marker >= APP1 && marker <= APP15 && marker !== APP14);
}

function exifSegment(exif: Uint8Array): Uint8Array<ArrayBuffer> {
  const name = Array.from(EXIF, (letter) => letter.charCodeAt(0));
  return Uint8Array.of(0xff, APP1, 0, 2 + name.length + exif.length, ...name, ...exif);
}

/** In the picture's own data, a zero follows each byte that looks like a marker, or it is a mark to start anew from. */
function endOfScan(bytes: Uint8Array, start: number): number {
  for (let at = bytes.indexOf(0xff, start); at >= 0; at = bytes.indexOf(0xff, at + 1)) {
    const marker = bytes[at + 1] ?? 0;
    if (marker !== 0 && marker !== 0xff && (marker < 0xd0 || marker > 0xd7)) return at;
  }
  return bytes.length;
}
