/** A cover is a picture within a note of a sound, and may be a photo that tells where it was taken. */
import { joinBytes } from "../../../contract/crypto/bytes";
import { lettersAt } from "../../../contract/pictures/letters";
import { sniffAttachmentMime } from "../file-types";
import { cleanGif } from "./gif";
import { cleanJpeg } from "./jpeg";
import { cleanPng } from "./png";
import type { BlankPlaces } from "./sound-places";
import { cleanWebp } from "./webp";

/** Those whose parts are put together anew, by their type. */
export const REBUILT_PICTURES = new Map([
  ["image/jpeg", cleanJpeg],
  ["image/png", cleanPng],
  ["image/webp", cleanWebp],
  ["image/gif", cleanGif],
]);

/** A few words about the picture come first. */
const LONGEST_START = 4096;
const START = /\xff\xd8\xff|\x89PNG\r\n|RIFF.{4}WEBP|GIF8[79]a/s;

/** The picture becomes what it would be if it were sent by itself, with zeros behind its end. */
export const blankCover: BlankPlaces = (note) => {
  const at = lettersAt(note, 0, LONGEST_START).search(START);
  const picture = note.subarray(Math.max(0, at));
  const clean = REBUILT_PICTURES.get(sniffAttachmentMime(picture, ""));
  const made = clean && joinBytes(...clean(picture));
  if (!made || made.length >= picture.length) return false;
  picture.fill(0);
  picture.set(made);
  return true;
};
