/** Where a HEIC or AVIF tells of more than the picture: its list of items names those parts and their places. */
import { lettersAt } from "../../../contract/pictures/letters";
import { type Box, boxesIn } from "./boxes";
import { EMPTY_EXIF } from "./exif";
import { type Patch, readBytes } from "./patches";

/** Those of a picture have a few hundred bytes. */
const LONGEST_LIST = 1_048_576;

interface Place {
  start: number;
  length: number;
}

/** How it is turned stands elsewhere, so nothing of these parts is needed. They keep their length and their place. */
export async function boxedPicturePatches(file: Blob): Promise<Patch[]> {
  const meta = (await boxesIn(file, 0, file.size)).find(({ name }) => name === "meta");
  // Its version comes first.
  const lists = meta ? await boxesIn(file, meta.content + 4, meta.end) : [];
  const find = (wanted: string) => lists.find(({ name }) => name === wanted);
  const [infos, places, data] = [find("iinf"), find("iloc"), find("idat")];
  if (!infos || !places) return [];
  const kinds = await privateItems(file, infos);
  const found = readPlaces(await readList(file, places), data?.content);
  return [...kinds].flatMap(([id, kind]) =>
    (found.get(id) ?? [])
      .filter(({ start, length }) => start + length <= file.size)
      .map((place) => emptied(place, kind)),
  );
}

function emptied({ start, length }: Place, kind: string): Patch {
  const bytes = new Uint8Array(length);
  // Where the block begins, counted from here, and then one without entries. In the other kind, which is text, a blank.
  if (kind === "Exif" && length >= 4 + EMPTY_EXIF.length) bytes.set(EMPTY_EXIF, 4);
  else bytes.fill(32);
  return { at: start, bytes };
}

async function readList(file: Blob, { content, end }: Box): Promise<DataView> {
  const bytes = await readBytes(file, content, Math.min(end, content + LONGEST_LIST));
  return new DataView(bytes.buffer);
}

/** The kinds of the items that are no pictures, by their number. */
async function privateItems(file: Blob, infos: Box): Promise<Map<number, string>> {
  const list = await readList(file, infos);
  const first = infos.content + (list.getUint8(0) === 0 ? 6 : 8);
  const kinds = new Map<number, string>();
  for (const info of await boxesIn(file, first, infos.end)) {
    const item = await readList(file, info);
    const isWide = item.getUint8(0) > 2;
    const id = isWide ? item.getUint32(4) : item.getUint16(4);
    const kind = lettersAt(new Uint8Array(item.buffer), isWide ? 10 : 8, 4);
    if (kind === "Exif" || kind === "mime") kinds.set(id, kind);
  }
  return kinds;
}

/** Where each item lies in the file; not a number where that can't be told. `data` is where the small parts begin. */
function readPlaces(list: DataView, data: number | undefined): Map<number, Place[]> {
  let at = 0;
  const read = (bytes: number) => {
    let number = 0;
    for (const end = at + bytes; at < end; at++) number = number * 256 + list.getUint8(at);
    return number;
  };
  const version = read(1);
  at += 3;
  const [offsetAndLength, baseAndIndex] = [read(1), read(1)];
  const widths = { offset: offsetAndLength >> 4, length: offsetAndLength & 15, base: baseAndIndex >> 4 };
  const indexBytes = version === 0 ? 0 : baseAndIndex & 15;
  const places = new Map<number, Place[]>();
  for (let left = read(version < 2 ? 2 : 4); left > 0; left--) {
    const id = read(version < 2 ? 2 : 4);
    const measuredFrom = [0, data][version > 0 ? read(2) & 15 : 0] ?? Number.NaN;
    const isElsewhere = read(2) > 0;
    const base = read(widths.base) + (isElsewhere ? Number.NaN : measuredFrom);
    const parts = Array.from({ length: read(2) }, () => {
      at += indexBytes;
      return { start: base + read(widths.offset), length: read(widths.length) };
    });
    places.set(id, parts);
  }
  return places;
}
