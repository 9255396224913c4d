/** In some notes of an MP3, a zero stands behind whatever an old player could take for the beginning of a sound. */
import type { BlankPlaces } from "./sound-places";

/** Takes the zeros out, and puts them back where something was changed. What they take less stands behind the end. */
export const inStuffed =
  (blankPlaces: BlankPlaces): BlankPlaces =>
  (bytes) => {
    // Some programs say so of notes that they left as they were.
    if (bytes.some((byte, at) => byte >= 0xe0 && bytes[at - 1] === 0xff)) return blankPlaces(bytes);
    const plain = bytes.filter((byte, at) => byte !== 0 || bytes[at - 1] !== 0xff);
    if (!blankPlaces(plain)) return false;
    bytes.fill(0);
    let end = 0;
    for (const [at, byte] of plain.entries()) {
      bytes[end] = byte;
      const next = plain[at + 1] ?? 0;
      end += byte === 0xff && (next === 0 || next >= 0xe0) ? 2 : 1;
    }
    return true;
  };
