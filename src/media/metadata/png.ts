/** A PNG is a row of chunks, each with its length before and a checksum behind it. */
import { lettersAt } from "../../../contract/pictures/letters";
import { onlyTurn } from "./exif";
import { bytesOf } from "./patches";

const SIGNATURE_BYTES = 8;
/** The length, the name and the checksum. */
const FRAME_BYTES = 12;
const PRIVATE: ReadonlySet<string> = new Set(["eXIf", "tEXt", "zTXt", "iTXt", "tIME"]);

/** Its parts without those that tell of more than the picture. A damaged rest stays as it is. */
export function cleanPng(bytes: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer>[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const parts = [bytes.subarray(0, SIGNATURE_BYTES)];
  for (let at = SIGNATURE_BYTES; ; ) {
    const end = at + FRAME_BYTES <= bytes.length ? at + FRAME_BYTES + view.getUint32(at) : Infinity;
    if (end > bytes.length) return [...parts, bytes.subarray(at)];
    const name = lettersAt(bytes, at + 4, 4);
    if (!PRIVATE.has(name)) parts.push(bytes.subarray(at, end));
    else if (name === "eXIf") {
      const turn = onlyTurn(bytes.subarray(at + 8, end - 4));
      if (turn) parts.push(chunk(name, turn));
    }
    // What some programs leave behind the end is the picture as it was before it was cut.
    if (name === "IEND") return parts;
    at = end;
  }
}

function chunk(name: string, content: Uint8Array): Uint8Array<ArrayBuffer> {
  const made = new Uint8Array(FRAME_BYTES + content.length);
  const view = new DataView(made.buffer);
  view.setUint32(0, content.length);
  made.set(bytesOf(name), 4);
  made.set(content, 8);
  view.setUint32(made.length - 4, checksum(made.subarray(4, -4)));
  return made;
}

function checksum(bytes: Uint8Array): number {
  let sum = -1;
  for (const byte of bytes) {
    sum ^= byte;
    for (let bit = 0; bit < 8; bit++) sum = (sum >>> 1) ^ (sum & 1 ? 0xedb88320 : 0);
  }
  return ~sum >>> 0;
}
