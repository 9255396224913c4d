/** An Ogg cuts everything into pages with checksums. Its second piece holds the notes, and may go on over many pages. */
import { startsWith } from "../../../contract/pictures/letters";
import { type Patch, readBytes } from "./patches";
import { blankComments } from "./sound-comments";

const PAGE_HEAD_BYTES = 27;
const CHECKSUM_AT = 22;

/** With its place among the notes. */
interface Page extends Patch {
  content: number;
  length: number;
}

export async function oggPatches(file: Blob): Promise<Patch[]> {
  const pages: Page[] = [];
  let at = (await readPage(file, 0)).end;
  for (let isWhole = false; !isWhole; ) {
    const { bytes, content, end, lengths } = await readPage(file, at);
    const last = lengths.findIndex((length) => length < 255);
    isWhole = last >= 0;
    const length = lengths.slice(0, isWhole ? last + 1 : undefined).reduce((sum, part) => sum + part, 0);
    pages.push({ at, bytes, content, length });
    at = end;
  }
  const piece = new Uint8Array(await new Blob(pages.map(partOf)).arrayBuffer());
  const start = ["\x03vorbis", "OpusTags"].find((name) => startsWith(piece, name))?.length;
  if (start === undefined || !blankComments(piece.subarray(start))) return [];
  let done = 0;
  for (const { bytes, content, length } of pages) {
    bytes.set(piece.subarray(done, done + length), content);
    done += length;
    const view = new DataView(bytes.buffer);
    view.setUint32(CHECKSUM_AT, 0);
    view.setUint32(CHECKSUM_AT, pageChecksum(bytes), true);
  }
  return pages;
}

const partOf = ({ bytes, content, length }: Page) => bytes.subarray(content, content + length);

async function readPage(file: Blob, at: number) {
  const head = await readBytes(file, at, at + PAGE_HEAD_BYTES);
  const content = PAGE_HEAD_BYTES + (head[PAGE_HEAD_BYTES - 1] ?? 0);
  const lengths = [...(await readBytes(file, at + PAGE_HEAD_BYTES, at + content))];
  const end = at + content + lengths.reduce((sum, part) => sum + part, 0);
  if (!startsWith(head, "OggS") || end > file.size) throw new RangeError("There is no page");
  return { bytes: await readBytes(file, at, end), content, lengths, end };
}

function pageChecksum(bytes: Uint8Array): number {
  let sum = 0;
  for (const byte of bytes) {
    sum ^= byte << 24;
    for (let bit = 0; bit < 8; bit++) sum = (sum << 1) ^ (sum < 0 ? 0x04c11db7 : 0);
  }
  return sum >>> 0;
}
