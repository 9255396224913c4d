/** A GIF may carry comments, and what programs noted about it. */
import { gifBlocks } from "../../../contract/pictures/gif-blocks";
import { lettersAt } from "../../../contract/pictures/letters";

const COMMENT = 0xfe;
const NOTE = 0xff;
/** How often it moves, and its colours. */
const NEEDED: ReadonlySet<string> = new Set(["NETSCAPE2.0", "ANIMEXTS1.0", "ICCRGBG1012"]);
const END = 0x3b;

/** Its parts without those that tell of more than the picture. A damaged rest stays as it is. */
export function cleanGif(bytes: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer>[] {
  const parts: Uint8Array<ArrayBuffer>[] = [];
  let kept = 0;
  let done = bytes.length;
  for (const { kind, start, end } of gifBlocks(bytes)) {
    done = end;
    const label = kind === "extension" ? bytes[start + 1] : 0;
    if (label !== COMMENT && (label !== NOTE || NEEDED.has(lettersAt(bytes, start + 3, 11)))) continue;
    parts.push(bytes.subarray(kept, start));
    kept = end;
  }
  return [...parts, bytes.subarray(kept, bytes[done] === END ? done + 1 : undefined)];
}
