/** How many pixels a picture has, told by its first bytes: a file of a few kilobytes can fill the memory once it is drawn. */
import { lettersAt, startsWith } from "./metadata/letters";
import { readBytes } from "./metadata/patches";

export interface PictureSize {
  width: number;
  height: number;
}

/** Drawn, each of them takes four bytes. */
const MOST_PIXELS = 64_000_000;
/** A JPEG may begin with a lot of other things. */
const READ_BYTES = 10_485_760;

export const fillsMemory = ({ width, height }: PictureSize): boolean => width * height > MOST_PIXELS;

/** Null for what is no picture that a browser draws. */
export async function readPictureSize(picture: Blob): Promise<PictureSize | null> {
  const bytes = await readBytes(picture, 0, READ_BYTES);
  const view = new DataView(bytes.buffer);
  const [, read] = READERS.find(([start, , at = 0]) => startsWith(bytes, start, at)) ?? [];
  try {
    return read?.(view, bytes) ?? null;
  } catch {
    // It breaks off before it has said so, and nothing of it can be drawn.
    return null;
  }
}

type Reader = (view: DataView, bytes: Uint8Array) => PictureSize | null;

const size = (width: number, height: number): PictureSize => ({ width, height });

const READERS: readonly [start: string, read: Reader, at?: number][] = [
  ["\xff\xd8", sizeOfJpeg],
  ["\x89PNG", (view) => size(view.getUint32(16), view.getUint32(20))],
  ["GIF8", (view) => size(view.getUint16(6, true), view.getUint16(8, true))],
  ["BM", (view) => size(Math.abs(view.getInt32(18, true)), Math.abs(view.getInt32(22, true)))],
  [
    "VP8X",
    (view) => size(1 + (view.getUint32(24, true) & 0xffffff), 1 + (view.getUint32(26, true) >>> 8)),
    12,
  ],
  ["VP8L", (view) => sizeOfLossless(view.getUint32(21, true)), 12],
  ["VP8 ", (view) => size(view.getUint16(26, true) & 0x3fff, view.getUint16(28, true) & 0x3fff), 12],
  ["ftyp", largestInside, 4],
];

const sizeOfLossless = (bits: number) => size(1 + (bits & 0x3fff), 1 + ((bits >>> 14) & 0x3fff));

/** It stands in the frame's own segment, which has one of several names. */
function sizeOfJpeg(view: DataView): PictureSize {
  for (let at = 2; ; at += 2 + view.getUint16(at + 2)) {
    const marker = view.getUint8(at + 1);
    const isFrame = marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc;
    if (isFrame) return size(view.getUint16(at + 7), view.getUint16(at + 5));
  }
}

/** An AVIF holds several pictures, such as its preview. */
function largestInside(view: DataView, bytes: Uint8Array): PictureSize | null {
  let largest: PictureSize | null = null;
  for (let at = bytes.indexOf(0x69); at >= 0; at = bytes.indexOf(0x69, at + 1)) {
    if (lettersAt(bytes, at, 4) !== "ispe") continue;
    const found = size(view.getUint32(at + 8), view.getUint32(at + 12));
    if (!largest || found.width * found.height > largest.width * largest.height) largest = found;
  }
  return largest;
}
