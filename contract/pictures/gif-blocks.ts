/** A GIF is a row of blocks behind its head: pictures, and extensions that say how they move or who made them. */

const HEAD_BYTES = 13;
const EXTENSION = 0x21;
const PICTURE = 0x2c;
const PICTURE_HEAD_BYTES = 10;

export interface GifBlock {
  kind: "picture" | "extension";
  start: number;
  end: number;
}

/** Those that are there as a whole. */
export function* gifBlocks(bytes: Uint8Array): Generator<GifBlock> {
  let at = HEAD_BYTES + coloursAt(bytes, 10);
  for (;;) {
    const start = at;
    const isPicture = bytes[at] === PICTURE;
    if (!isPicture && bytes[at] !== EXTENSION) return;
    // What a picture begins with: its place, its colours, and one byte for its code.
    at += isPicture ? PICTURE_HEAD_BYTES + coloursAt(bytes, at + 9) + 1 : 2;
    while (bytes[at]) at += 1 + (bytes[at] ?? 0);
    at += 1;
    if (at > bytes.length) return;
    yield { kind: isPicture ? "picture" : "extension", start, end: at };
  }
}

/** How many bytes the list of colours takes that these flags announce. */
function coloursAt(bytes: Uint8Array, flagsAt: number): number {
  const flags = bytes[flagsAt] ?? 0;
  return flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0;
}
