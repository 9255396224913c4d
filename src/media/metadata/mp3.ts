/** An MP3 has notes in front. One kind of them has a name of its own, and with that, programs write down places. */
import { lettersAt, startsWith } from "../../../contract/pictures/letters";
import { type Patch, readBytes } from "./patches";
import { NAMES_PLACE, placesWithin } from "./sound-places";

const HEAD_BYTES = 10;
const LONGEST_NAME = 128;

/** Other sounds may hold the same notes, from `start` on. */
export async function mp3Patches(file: Blob, start = 0): Promise<Patch[]> {
  const first = start + HEAD_BYTES;
  const head = await readBytes(file, start, first);
  const version = head[3] ?? 0;
  // In its other forms one can't tell the notes apart without reading them anew.
  if (!startsWith(head, "ID3") || ![3, 4].includes(version) || head[5] !== 0) return [];
  const notes = await readBytes(file, first, first + sevenBitNumber(head, 6));
  const view = new DataView(notes.buffer);
  const patches = await placesWithin(file, first, first + notes.length);
  for (let at = 0; at + HEAD_BYTES <= notes.length && notes[at] !== 0; ) {
    const content = at + HEAD_BYTES;
    const end = content + (version === 4 ? sevenBitNumber(notes, at + 4) : view.getUint32(at + 4));
    if (end > notes.length) break;
    if (startsWith(notes, "TXXX", at) && NAMES_PLACE.test(ownName(notes.subarray(content, end)))) {
      patches.push({ at: first + content, bytes: new Uint8Array(end - content) });
    }
    at = end;
  }
  return patches;
}

/** It ends with a zero, and comes after a number that says whether its letters have one byte or two. */
function ownName(note: Uint8Array): string {
  const isWide = note[0] === 1 || note[0] === 2;
  const [name = ""] = lettersAt(note, 1, LONGEST_NAME).split(isWide ? "\0\0" : "\0");
  return name.replaceAll("\0", "");
}

/** So that nothing in it looks like the beginning of a sound. */
const sevenBitNumber = (bytes: Uint8Array, at: number): number =>
  bytes.subarray(at, at + 4).reduce((sum, byte) => sum * 128 + (byte & 127), 0);
