/** A WebM is a tree of elements with numbers for names. One of them holds what its maker wrote about it. */
import { type Patch, readBytes } from "./patches";

const SEGMENT = 0x18538067;
const TAGS = 0x1254c367;
const VOID = 0xec;
const LONGEST_HEAD = 12;

interface Element {
  id: number;
  content: number;
  end: number;
}

/** The tags keep their place and their length, with nothing in them. */
export async function webmPatches(file: Blob): Promise<Patch[]> {
  const patches: Patch[] = [];
  for (let at = 0; at < file.size; ) {
    const element = readElement(await readBytes(file, at, at + LONGEST_HEAD), at);
    // Of a film that was recorded live, nobody knew the length of its parts.
    if (!element || (element.end > file.size && element.id !== SEGMENT)) break;
    const { id, content, end } = element;
    if (id === TAGS && end - content > 1) patches.push({ at: content, bytes: nothing(end - content) });
    at = id === SEGMENT ? content : end;
  }
  return patches;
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
