/** The notes that FLAC and Ogg share: texts that begin with their name. One of them may hold a picture. */
import { lettersAt } from "../../../contract/pictures/letters";

/** They name a piece of music, or say how loud it is. */
const KEPT =
  /^(?:title|artist|album|albumartist|composer|genre|tracknumber|discnumber|replaygain_\w+|r128_\w+)=/i;

/** Writes blanks over those that say more than the music's name. Answers whether there were any. */
export function blankComments(bytes: Uint8Array, start: number): boolean {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  let at = start + 4 + view.getUint32(start, true);
  let isChanged = false;
  for (let left = view.getUint32(at, true), next = at + 4; left > 0 && next + 4 <= bytes.length; left--) {
    at = next + 4;
    next = at + view.getUint32(next, true);
    if (KEPT.test(lettersAt(bytes, at, 32))) continue;
    bytes.fill(32, at, next);
    isChanged = true;
  }
  return isChanged;
}
