/** A WebM is a tree of elements with numbers for names. One of them holds what its maker wrote about it. */
import { lettersAt } from "../../../contract/pictures/letters";
import { type Patch, readBytes } from "./patches";
import { NAMES_PLACE } from "./sound-places";

const SEGMENT = 0x18538067;
const TAGS = 0x1254c367;
const TAG = 0x7373;
const SIMPLE_TAG = 0x67c8;
/** The text of a tag begins with this, and comes after its name. */
const TEXT = "\x44\x87";
const VOID = 0xec;
const LONGEST_HEAD = 12;
const LONGEST_NAME = 128;

interface Element {
  id: number;
  content: number;
  end: number;
}

/** The tags keep their place and their length, with nothing in them. */
export async function webmPatches(file: Blob): Promise<Patch[]> {
  return (await findTags(file)).flatMap(emptied);
}

/** A sound keeps those that name no place. */
export async function webmSoundPatches(file: Blob): Promise<Patch[]> {
  const all = await findTags(file);
  const places = all.map(async ({ content, end }) => placesIn(await readBytes(file, content, end), content));
  return (await Promise.all(places)).flat().flatMap(emptied);
}

const emptied = ({ content, end }: Element): Patch[] =>
  end - content > 1 ? [{ at: content, bytes: nothing(end - content) }] : [];

/** `start` is where the bytes stand in the file. */
function placesIn(bytes: Uint8Array, start: number): Element[] {
  const places: Element[] = [];
  for (let at = 0; at < bytes.length; ) {
    const element = readElement(bytes.subarray(at, at + LONGEST_HEAD), at);
    if (!element) break;
    const { id, content, end } = element;
    const inside = bytes.subarray(content, end);
    if (id === TAG) places.push(...placesIn(inside, start + content));
    else if (id === SIMPLE_TAG && NAMES_PLACE.test(lettersAt(inside, 0, LONGEST_NAME).split(TEXT)[0] ?? "")) {
      places.push({ id, content: start + at, end: start + Math.min(end, bytes.length) });
    }
    at = end;
  }
  return places;
}

async function findTags(file: Blob): Promise<Element[]> {
  const found: Element[] = [];
  for (let at = 0; at < file.size; ) {
    const element = readElement(await readBytes(file, at, at + LONGEST_HEAD), at);
    // Of a film that was recorded live, nobody knew the length of its parts.
    if (!element || (element.end > file.size && element.id !== SEGMENT)) break;
    const { id, content, end } = element;
    if (id === TAGS) found.push(element);
    at = id === SEGMENT ? content : end;
  }
  return found;
}

function readElement(head: Uint8Array, at: number): Element | null {
  const idBytes = widthOf(head[0]);
  const sizeBytes = widthOf(head[idBytes]);
  if (idBytes > 4 || sizeBytes > 8 || idBytes + sizeBytes > head.length) return null;
  const read = (from: number, count: number, start = 0) =>
    head.subarray(from, from + count).reduce((number, byte) => number * 256 + byte, start);
  const content = at + idBytes + sizeBytes;
  // A size has its own width in its first bits, a name keeps it.
  const size = read(idBytes + 1, sizeBytes - 1, (head[idBytes] ?? 0) & (0xff >> sizeBytes));
  return { id: read(0, idBytes), content, end: content + size };
}

/** The zeros before the first one say how many bytes a number takes. */
const widthOf = (first = 0) => Math.clz32(first) - 23;

/** An empty element of that many bytes. */
function nothing(length: number): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(length);
  const sizeBytes = length < 9 ? 1 : 8;
  const view = new DataView(bytes.buffer);
  bytes[0] = VOID;
  if (sizeBytes === 1) bytes[1] = 0x80 | (length - 2);
  else view.setBigUint64(1, 2n ** 56n + BigInt(length - 9));
  return bytes;
}
