/** Exif tells of the place, the time and the device. Only one thing in it is needed to show the picture: how it is turned. */

const ORIENTATION = 0x0112;
const ENTRY_BYTES = 12;

/** A block that says nothing else, or null for a picture that isn't turned. Both begin with their byte order. */
export function onlyTurn(exif: Uint8Array): Uint8Array<ArrayBuffer> | null {
  const turn = orientationOf(exif);
  if (turn < 2 || turn > 8) return null;
  // One entry with one short number, and no further list.
  const entry = [ORIENTATION >> 8, ORIENTATION & 255, 0, 3, 0, 0, 0, 1, 0, turn, 0, 0];
  return Uint8Array.of(...EMPTY_EXIF.subarray(0, 8), 0, 1, ...entry, 0, 0, 0, 0);
}

/** The highest byte first, and a list without entries. */
export const EMPTY_EXIF = Uint8Array.of(0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 0, 0, 0, 0, 0);

function orientationOf(exif: Uint8Array): number {
  const view = new DataView(exif.buffer, exif.byteOffset, exif.byteLength);
  if (exif.length < 8) return 1;
  const isLittle = exif[0] === 0x49;
  const list = view.getUint32(4, isLittle);
  const entries = list + 2 <= exif.length ? view.getUint16(list, isLittle) : 0;
  for (let count = 0; count < entries; count++) {
    const at = list + 2 + count * ENTRY_BYTES;
    if (at + ENTRY_BYTES > exif.length) break;
    if (view.getUint16(at, isLittle) === ORIENTATION) return view.getUint16(at + 8, isLittle);
  }
  return 1;
}
