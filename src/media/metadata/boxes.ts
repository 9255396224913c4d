/** Films of phones and their newer pictures are made of boxes, each with its length and its name, which hold others. */
import { lettersAt } from "../../../contract/pictures/letters";
import { readBytes } from "./patches";

export interface Box {
  name: string;
  start: number;
  /** Where its content begins. */
  content: number;
  end: number;
}

const HEAD_BYTES = 8;
const LONG_HEAD_BYTES = 16;

/** Those between two places. Behind a damaged one nobody knows where the next begins. */
export async function boxesIn(file: Blob, start: number, end: number): Promise<Box[]> {
  const boxes: Box[] = [];
  for (let at = start; at + HEAD_BYTES <= end; ) {
    const head = await readBytes(file, at, at + LONG_HEAD_BYTES);
    const box = readBox(head, at, end);
    if (!box) break;
    boxes.push(box);
    at = box.end;
  }
  return boxes;
}

/** What the boxes of a name hold. */
export async function insideOf(file: Blob, boxes: readonly Box[], name: string): Promise<Box[]> {
  const holders = boxes.filter((box) => box.name === name);
  return (await Promise.all(holders.map(({ content, end }) => boxesIn(file, content, end)))).flat();
}

function readBox(head: Uint8Array, start: number, last: number): Box | null {
  const view = new DataView(head.buffer, head.byteOffset, head.byteLength);
  const length = view.getUint32(0);
  const isLong = length === 1 && head.length === LONG_HEAD_BYTES;
  // Without a length it is the last one.
  const end = length === 0 ? last : start + (isLong ? Number(view.getBigUint64(HEAD_BYTES)) : length);
  const content = start + (isLong ? LONG_HEAD_BYTES : HEAD_BYTES);
  return content <= end && end <= last ? { name: lettersAt(head, 4, 4), start, content, end } : null;
}
