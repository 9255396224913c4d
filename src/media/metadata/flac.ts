/** A FLAC begins with blocks of notes, each with its kind and its length. */
import { blankCover } from "./covers";
import { type Patch, readBytes } from "./patches";
import { blankComments } from "./sound-comments";
import { blankedPart } from "./sound-places";
import { wavPatches } from "./wav";

/** Those of one program only. One that was a WAV keeps its chunks there, behind four letters. */
const PROGRAM = 2;
const COMMENTS = 4;
const COVER = 6;

export async function flacPatches(file: Blob): Promise<Patch[]> {
  const patches: Patch[] = [];
  for (let at = 4, isLast = false; !isLast; ) {
    const [first = 128, ...length] = await readBytes(file, at, at + 4);
    const content = at + 4;
    const end = content + length.reduce((sum, byte) => sum * 256 + byte, 0);
    if (end > file.size) break;
    isLast = first >= 128;
    const kind = first & 127;
    if (kind === PROGRAM) patches.push(...(await wavPatches(file, content + 4, end)));
    if (kind === COMMENTS) patches.push(...(await blankedPart(file, content, end, blankComments)));
    if (kind === COVER) patches.push(...(await blankedPart(file, content, end, blankCover)));
    at = end;
  }
  return patches;
}
