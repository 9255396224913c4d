/** A FLAC begins with blocks of notes, each with its kind and its length. */
import { type Patch, readBytes } from "./patches";
import { blankComments } from "./sound-comments";

const PADDING = 1;
const COMMENTS = 4;
/** Of a picture, or for one program only. */
const NOTES: ReadonlySet<number> = new Set([2, 6]);

export async function flacPatches(file: Blob): Promise<Patch[]> {
  const patches: Patch[] = [];
  for (let at = 4, isLast = false; !isLast; ) {
    const [kind = 128, ...length] = await readBytes(file, at, at + 4);
    const end = at + 4 + length.reduce((sum, byte) => sum * 256 + byte, 0);
    if (end > file.size) break;
    isLast = kind >= 128;
    if (NOTES.has(kind & 127)) {
      patches.push({ at, bytes: Uint8Array.of(PADDING | (kind & 128)) });
      patches.push({ at: at + 4, bytes: new Uint8Array(end - at - 4) });
    } else if ((kind & 127) === COMMENTS) {
      const bytes = await readBytes(file, at + 4, end);
      if (blankComments(bytes, 0)) patches.push({ at: at + 4, bytes });
    }
    at = end;
  }
  return patches;
}
