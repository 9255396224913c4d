/**
 * An MP3 has notes in front, and a few of an older form behind: its name, but also pictures, places and whatever a
 * recorder writes down. What names a piece of music stays, and everything keeps its length.
 */
import { lettersAt, startsWith } from "../../../contract/pictures/letters";
import { type Patch, readBytes } from "./patches";

const NAMES = /^T(?:IT2|PE[12]|ALB|RCK|POS|CON|COM|BPM|LEN)$/;
const HEAD_BYTES = 10;

export async function mp3Patches(file: Blob): Promise<Patch[]> {
  const patches: Patch[] = [];
  const head = await readBytes(file, 0, HEAD_BYTES);
  if (startsWith(head, "ID3")) {
    const notes = await readBytes(file, HEAD_BYTES, HEAD_BYTES + sevenBitNumber(head, 6));
    // In its other forms one can't tell the notes apart without reading them anew.
    const kept = [3, 4].includes(head[3] ?? 0) && head[5] === 0 ? namesOf(notes, head[3] === 4) : [];
    const bytes = new Uint8Array(notes.length);
    let at = 0;
    for (const name of kept) {
      bytes.set(name, at);
      at += name.length;
    }
    if (notes.subarray(at).some((byte) => byte !== 0)) {
      patches.push({ at: 5, bytes: new Uint8Array(1) }, { at: HEAD_BYTES, bytes });
    }
  }
  const behind = file.size - 128;
  const old = behind > 0 ? await readBytes(file, behind, file.size) : new Uint8Array();
  // The year and a comment, behind three names.
  if (startsWith(old, "TAG")) patches.push({ at: behind + 93, bytes: new Uint8Array(34) });
  return patches;
}

function namesOf(notes: Uint8Array, hasShortBytes: boolean): Uint8Array[] {
  const names: Uint8Array[] = [];
  const view = new DataView(notes.buffer, notes.byteOffset, notes.byteLength);
  for (let at = 0; at + 10 <= notes.length && notes[at] !== 0; ) {
    const end = at + 10 + (hasShortBytes ? sevenBitNumber(notes, at + 4) : view.getUint32(at + 4));
    if (end > notes.length) break;
    if (NAMES.test(lettersAt(notes, at, 4))) names.push(notes.subarray(at, end));
    at = end;
  }
  return names;
}

/** So that nothing in it looks like the beginning of a sound. */
const sevenBitNumber = (bytes: Uint8Array, at: number): number =>
  bytes.subarray(at, at + 4).reduce((sum, byte) => sum * 128 + (byte & 127), 0);
