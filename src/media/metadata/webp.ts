/** A WebP is a row of chunks in a frame that tells the length of them all. Its first chunk may list the others. */
import { lettersAt, startsWith } from "../../../contract/pictures/letters";
import { onlyTurn } from "./exif";
import { bytesOf } from "./patches";

const FRAME_BYTES = 12;
const HEAD_BYTES = 8;
const HAS_EXIF = 8;
const HAS_XMP = 4;

/** Its parts without those that tell of more than the picture. A damaged rest stays as it is. */
export function cleanWebp(bytes: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer>[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const last = Math.min(bytes.length, HEAD_BYTES + view.getUint32(4, true));
  const parts: Uint8Array<ArrayBuffer>[] = [];
  let listed = 0;
  for (let at = FRAME_BYTES; at < last; ) {
    const size = at + HEAD_BYTES <= last ? view.getUint32(at + 4, true) : last;
    const end = Math.min(last, at + HEAD_BYTES + size + (size % 2));
    const name = lettersAt(bytes, at, 4);
    if (name === "EXIF") {
      const turn = onlyTurn(exifIn(bytes.subarray(at + HEAD_BYTES, end)));
      if (turn) {
        listed = HAS_EXIF;
        parts.push(chunk(name, turn));
      }
    } else if (name !== "XMP ") parts.push(bytes.slice(at, end));
    at = end;
  }
  const list = parts.find((part) => startsWith(part, "VP8X"));
  if (list) list[HEAD_BYTES] = ((list[HEAD_BYTES] ?? 0) & ~(HAS_EXIF | HAS_XMP)) | listed;
  const frame = bytes.slice(0, FRAME_BYTES);
  const length = parts.reduce((sum, part) => sum + part.length, 0);
  new DataView(frame.buffer).setUint32(4, 4 + length, true);
  return [frame, ...parts];
}

/** Some programs put the name there that the block has in a JPEG. */
const exifIn = (content: Uint8Array) => (startsWith(content, "Exif\0\0") ? content.subarray(6) : content);

/** Of an even length. */
function chunk(name: string, content: Uint8Array): Uint8Array<ArrayBuffer> {
  const made = new Uint8Array(HEAD_BYTES + content.length);
  made.set(bytesOf(name));
  new DataView(made.buffer).setUint32(4, content.length, true);
  made.set(content, HEAD_BYTES);
  return made;
}
