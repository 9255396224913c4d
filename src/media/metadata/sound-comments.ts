/** The notes that FLAC and Ogg share: texts that begin with their name. */
import { lettersAt } from "../../../contract/pictures/letters";
import { NAMES_PLACE } from "./sound-places";

const LONGEST_NAME = 64;

/** Writes blanks over those that name a place. Answers whether there were any. */
export function blankPlaces(bytes: Uint8Array, start: number): boolean {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  let at = start + 4 + view.getUint32(start, true);
  let isChanged = false;
  for (let left = view.getUint32(at, true), next = at + 4; left > 0 && next + 4 <= bytes.length; left--) {
    at = next + 4;
    next = at + view.getUint32(next, true);
    const [name = ""] = lettersAt(bytes, at, Math.min(LONGEST_NAME, next - at)).split("=");
    if (!NAMES_PLACE.test(name)) continue;
    bytes.fill(32, at, next);
    isChanged = true;
  }
  return isChanged;
}
