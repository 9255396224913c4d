/** An MP3 has notes in front. One kind of them has a name of its own, and with that, programs write down places. */
import { lettersAt, startsWith } from "../../../contract/pictures/letters";
import { blankCover } from "./covers";
import { type Patch, readBytes } from "./patches";
import { type BlankPlaces, blankedPart, blankXml, NAMES_PLACE } from "./sound-places";
import { inStuffed } from "./stuffed-notes";

const HEAD_BYTES = 10;
const LONGEST_NAME = 128;
const STUFFED = 0x80;
const HAS_MORE_HEAD = 0x40;
/** Of a single note. */
const NOTE_STUFFED = 2;
const HAS_LENGTH = 1;
/** Behind a note stands the name of another, or nothing. */
const NEXT = /^(?:[A-Z][A-Z\d ]{2}|\0*$)/;

/** Other sounds may hold the same notes, from `start` on. */
export async function mp3Patches(file: Blob, start = 0): Promise<Patch[]> {
  const first = start + HEAD_BYTES;
  const head = await readBytes(file, start, first);
  const [version = 0, , flags = 0] = head.subarray(3);
  if (!startsWith(head, "ID3") || version < 2 || version > 4) return [];
  const blankAll: BlankPlaces = (notes) => blankNotes(notes, version, flags);
  // The newest notes are stuffed one by one.
  const isStuffed = version < 4 && (flags & STUFFED) > 0;
  const last = first + numberAt(head, 6, 4, 128);
  return blankedPart(file, first, last, isStuffed ? inStuffed(blankAll) : blankAll);
}

function blankNotes(notes: Uint8Array<ArrayBuffer>, version: number, flags: number): boolean {
  const isNew = version === 4;
  const [nameBytes, headBytes] = version === 2 ? [3, 6] : [4, HEAD_BYTES];
  // Some programs write the lengths in new notes as in the older ones.
  const bases = isNew ? [128, 256] : [256];
  let at = 0;
  if (flags & HAS_MORE_HEAD) at = isNew ? numberAt(notes, 0, 4, 128) : 4 + numberAt(notes, 0, 4, 256);
  let isChanged = false;
  while (at + headBytes <= notes.length && notes[at] !== 0) {
    const content = at + headBytes;
    const end = bases
      .map((base) => content + numberAt(notes, at + nameBytes, nameBytes, base))
      .find((place) => place <= notes.length && NEXT.test(lettersAt(notes, place, 4)));
    if (end === undefined) break;
    const noteFlags = isNew ? (notes[content - 1] ?? 0) : 0;
    const note = notes.subarray(content + (noteFlags & HAS_LENGTH ? 4 : 0), end);
    const blankPlaces = NOTES.get(lettersAt(notes, at, nameBytes));
    const isStuffed = isNew && (flags & STUFFED || noteFlags & NOTE_STUFFED);
    if (blankPlaces && (isStuffed ? inStuffed(blankPlaces) : blankPlaces)(note)) isChanged = true;
    at = end;
  }
  return isChanged;
}

const blankNamed: BlankPlaces = (note) => {
  if (!NAMES_PLACE.test(ownName(note))) return false;
  note.fill(0);
  return true;
};

/** The oldest have shorter names. */
const NOTES: ReadonlyMap<string, BlankPlaces> = new Map([
  ["TXX", blankNamed],
  ["TXXX", blankNamed],
  ["PIC", blankCover],
  ["APIC", blankCover],
  ["PRIV", (note) => startsWith(note, "XMP\0") && blankXml(note)],
]);

/** It ends with a zero, and comes after a number that says whether its letters have one byte or two. */
function ownName(note: Uint8Array): string {
  const isWide = note[0] === 1 || note[0] === 2;
  const [name = ""] = lettersAt(note, 1, LONGEST_NAME).split(isWide ? "\0\0" : "\0");
  return name.replaceAll("\0", "");
}

/** In the newest notes with seven bits a byte, so that nothing in it looks like the beginning of a sound. */
const numberAt = (bytes: Uint8Array, at: number, count: number, base: number): number =>
  bytes.subarray(at, at + count).reduce((sum, byte) => sum * base + byte, 0);
