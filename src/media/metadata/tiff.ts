/** A TIFF, and most cameras' raw form of a photo, is made of lists that name each thing and its place in the file. */
import { type Patch, readBytes } from "./patches";

const GPS = 0x8825;
/** Notes of programs: XMP, IPTC and those of one that keeps its own. */
const NOTES: ReadonlySet<number> = new Set([700, 33_723, 34_377]);
const ENTRY_BYTES = 12;
/** How many bytes a value takes, by the number of its type. */
const WIDTHS = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4];
/** Each page has a list. */
const MOST_LISTS = 1000;

interface List {
  start: number;
  entries: Entry[];
  /** Where the next list is said to be. */
  next: Uint8Array<ArrayBuffer>;
}

interface Entry {
  tag: number;
  bytes: Uint8Array<ArrayBuffer>;
  value: number;
  length: number;
}

/** The times and the device stay: without what stands beside them, nobody can develop a raw photo. */
export async function tiffPatches(file: Blob): Promise<Patch[]> {
  const isLittle = (await readBytes(file, 0, 1))[0] === 0x49;
  const numberIn = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset).getUint32(0, isLittle);
  const patches = new Map<number, Patch>();
  const empty = (at: number, length: number) => {
    const last = Math.min(file.size, at + length);
    if (at < last) patches.set(at, { at, bytes: new Uint8Array(last - at) });
  };
  let at = numberIn(await readBytes(file, 4, 8));
  for (let left = MOST_LISTS; at > 0 && left > 0; left--) {
    const list = await readList(file, at, isLittle);
    const secrets = list.entries.filter(({ tag }) => tag === GPS || NOTES.has(tag));
    for (const { tag, value, length } of secrets) {
      if (tag !== GPS) {
        if (length > 4) empty(value, length);
        continue;
      }
      const places = await readList(file, value, isLittle);
      for (const place of places.entries) if (place.length > 4) empty(place.value, place.length);
      empty(value, 2 + places.entries.length * ENTRY_BYTES);
    }
    if (secrets.length > 0) patches.set(at, withoutEntries(list, secrets, isLittle));
    at = numberIn(list.next);
  }
  return [...patches.values()];
}

async function readList(file: Blob, start: number, isLittle: boolean): Promise<List> {
  const count = new DataView((await readBytes(file, start, start + 2)).buffer).getUint16(0, isLittle);
  const end = start + 2 + count * ENTRY_BYTES;
  const bytes = await readBytes(file, start + 2, end + 4);
  const view = new DataView(bytes.buffer);
  const entries = Array.from({ length: count }, (_, index) => {
    const at = index * ENTRY_BYTES;
    const width = WIDTHS[view.getUint16(at + 2, isLittle)] ?? 0;
    return {
      tag: view.getUint16(at, isLittle),
      bytes: bytes.subarray(at, at + ENTRY_BYTES),
      value: view.getUint32(at + 8, isLittle),
      length: width * view.getUint32(at + 4, isLittle),
    };
  });
  return { start, entries, next: bytes.subarray(count * ENTRY_BYTES) };
}

/** In the same room, with nothing behind it. */
function withoutEntries({ start, entries, next }: List, gone: readonly Entry[], isLittle: boolean): Patch {
  const kept = entries.filter((entry) => !gone.includes(entry));
  const bytes = new Uint8Array(2 + entries.length * ENTRY_BYTES + next.length);
  new DataView(bytes.buffer).setUint16(0, kept.length, isLittle);
  for (const [index, entry] of kept.entries()) bytes.set(entry.bytes, 2 + index * ENTRY_BYTES);
  bytes.set(next, 2 + kept.length * ENTRY_BYTES);
  return { at: start, bytes };
}
