/** How much room a picture takes once it is drawn, told by its own bytes: a file of a few kilobytes can fill the memory. */
import { gifBlocks } from "./gif-blocks";
import { lettersAt, startsWith } from "./letters";

export interface PictureSize {
  width: number;
  height: number;
  /** 1 of a picture that stands still. */
  frames: number;
}

/** Drawn, each of them takes four bytes. */
const MOST_PIXELS = 64_000_000;
/** Of all frames. Browsers keep as many as they have room for. */
const MOST_MOVING_PIXELS = 512_000_000;

export function fillsMemory({ width, height, frames }: PictureSize): boolean {
  return width * height > MOST_PIXELS || (frames > 1 && width * height * frames > MOST_MOVING_PIXELS);
}

/** Null for what is no picture that a browser draws. A long one may be told by its first megabytes. */
export function measurePicture(bytes: Uint8Array): PictureSize | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const [, read] = READERS.find(([start, , at = 0]) => startsWith(bytes, start, at)) ?? [];
  try {
    return read?.(view, bytes) ?? null;
  } catch {
    // It breaks off before it has said so, and nothing of it can be drawn.
    return null;
  }
}

type Reader = (view: DataView, bytes: Uint8Array) => PictureSize | null;

const size = (width: number, height: number, frames = 1): PictureSize => ({
  width,
  height,
  frames: Math.max(1, frames),
});

const READERS: readonly [start: string, read: Reader, at?: number][] = [
  ["\xff\xd8\xff", sizeOfJpeg],
  ["\x89PNG\r\n\x1a\n", sizeOfPng],
  ["GIF87a", sizeOfGif],
  ["GIF89a", sizeOfGif],
  ["BM", (view) => size(Math.abs(view.getInt32(18, true)), Math.abs(view.getInt32(22, true)))],
  ["WEBPVP8X", sizeOfListedWebp, 8],
  ["WEBPVP8L", (view) => sizeOfLossless(view.getUint32(21, true)), 8],
  ["WEBPVP8 ", (view) => size(view.getUint16(26, true) & 0x3fff, view.getUint16(28, true) & 0x3fff), 8],
  ["ftyp", largestInside, 4],
];

const sizeOfLossless = (bits: number) => size(1 + (bits & 0x3fff), 1 + ((bits >>> 14) & 0x3fff));

/** It stands in the frame's own segment, which has one of several names. */
function sizeOfJpeg(view: DataView, bytes: Uint8Array): PictureSize | null {
  // Browsers jump over whatever lies between two segments.
  for (let at = bytes.indexOf(0xff, 2); at >= 0; at = bytes.indexOf(0xff, at)) {
    const marker = view.getUint8(at + 1);
    const isFrame = marker >= 0xc0 && marker <= 0xcf && marker !== 0xc4 && marker !== 0xc8 && marker !== 0xcc;
    if (isFrame) return size(view.getUint16(at + 7), view.getUint16(at + 5));
    if (marker === 0xff) at += 1;
    else at += marker < 0xc0 || (marker >= 0xd0 && marker <= 0xd7) ? 2 : 2 + view.getUint16(at + 2);
  }
  return null;
}

/** A moving one says before its first picture how many there are. */
function sizeOfPng(view: DataView, bytes: Uint8Array): PictureSize {
  const frames = () => {
    for (let at = 8; at + 12 <= bytes.length; at += 12 + view.getUint32(at)) {
      const name = lettersAt(bytes, at + 4, 4);
      if (name === "acTL") return view.getUint32(at + 8);
      if (name === "IDAT") break;
    }
    return 1;
  };
  return size(view.getUint32(16), view.getUint32(20), frames());
}

/** Where a frame is larger than the whole, browsers make the whole as large as the frame. */
function sizeOfGif(view: DataView, bytes: Uint8Array): PictureSize {
  let [width, height, frames] = [view.getUint16(6, true), view.getUint16(8, true), 0];
  for (const { kind, start } of gifBlocks(bytes)) {
    if (kind === "extension") continue;
    frames += 1;
    width = Math.max(width, view.getUint16(start + 1, true) + view.getUint16(start + 5, true));
    height = Math.max(height, view.getUint16(start + 3, true) + view.getUint16(start + 7, true));
  }
  return size(width, height, frames);
}

function sizeOfListedWebp(view: DataView, bytes: Uint8Array): PictureSize {
  let frames = 0;
  for (let at = 12; at + 8 <= bytes.length; ) {
    if (startsWith(bytes, "ANMF", at)) frames += 1;
    const length = view.getUint32(at + 4, true);
    at += 8 + length + (length % 2);
  }
  return size(1 + (view.getUint32(24, true) & 0xffffff), 1 + (view.getUint32(26, true) >>> 8), frames);
}

/** An AVIF holds several pictures, such as its preview. One that moves counts them in a list of their lengths. */
function largestInside(view: DataView, bytes: Uint8Array): PictureSize | null {
  let largest: PictureSize | null = null;
  for (const at of placesOf(bytes, "ispe")) {
    const found = size(view.getUint32(at + 8), view.getUint32(at + 12));
    if (!largest || found.width * found.height > largest.width * largest.height) largest = found;
  }
  const frames = placesOf(bytes, "stsz").map((at) => view.getUint32(at + 12));
  return largest && { ...largest, frames: Math.max(1, ...frames) };
}

function placesOf(bytes: Uint8Array, name: string): number[] {
  const places: number[] = [];
  const first = name.charCodeAt(0);
  for (let at = bytes.indexOf(first); at >= 0; at = bytes.indexOf(first, at + 1)) {
    if (startsWith(bytes, name, at)) places.push(at);
  }
  return places;
}
