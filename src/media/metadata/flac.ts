/** A FLAC begins with blocks of notes, each with its kind and its length. */
import { type Patch, readBytes } from "./patches";
import { blankPlaces } from "./sound-comments";
import { placesWithin } from "./sound-places";

const COMMENTS = 4;
/** Those of one program only, and pictures. */
const OTHERS: ReadonlySet<number> = new Set([2, 6]);

export async function flacPatches(file: Blob): Promise<Patch[]> {
  const patches: Patch[] = [];
  for (let at = 4, isLast = false; !isLast; ) {
    const [kind = 128, ...length] = await readBytes(file, at, at + 4);
    const content = at + 4;
    const end = content + length.reduce((sum, byte) => sum * 256 + byte, 0);
    if (end > file.size) break;
    isLast = kind >= 128;
    if (OTHERS.has(kind & 127)) patches.push(...(await placesWithin(file, content, end)));
    else if ((kind & 127) === COMMENTS) {
      const bytes = await readBytes(file, content, end);
      if (blankPlaces(bytes, 0)) patches.push({ at: content, bytes });
    }
    at = end;
  }
  return patches;
}
