/** The notes that FLAC and Ogg share: texts that begin with their name. */
import { fromBase64, toBase64, utf8 } from "../../../contract/crypto/bytes";
import { lettersAt } from "../../../contract/pictures/letters";
import { blankCover } from "./covers";
import { type BlankPlaces, NAMES_PLACE } from "./sound-places";

const LONGEST_NAME = 64;
const COVER = /^(?:metadata_block_picture|coverart)$/i;

export const blankComments: BlankPlaces = (bytes) => {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  let at = 4 + view.getUint32(0, true);
  let isChanged = false;
  for (let left = view.getUint32(at, true), next = at + 4; left > 0 && next + 4 <= bytes.length; left--) {
    at = next + 4;
    next = at + view.getUint32(next, true);
    const [name = ""] = lettersAt(bytes, at, Math.min(LONGEST_NAME, next - at)).split("=");
    if (COVER.test(name)) {
      if (blankCoverText(bytes.subarray(at + name.length + 1, next))) isChanged = true;
    } else if (NAMES_PLACE.test(name)) {
      bytes.fill(32, at, next);
      isChanged = true;
    }
  }
  return isChanged;
};

const blankCoverText: BlankPlaces = (text) => {
  let cover: Uint8Array<ArrayBuffer>;
  try {
    cover = fromBase64(new TextDecoder().decode(text));
  } catch {
    // Nobody can read it, neither the picture nor its place.
    return false;
  }
  if (!blankCover(cover)) return false;
  // Some leave the end out, and some divide it into lines.
  text.fill(32);
  text.set(utf8(toBase64(cover)).subarray(0, text.length));
  return true;
};
