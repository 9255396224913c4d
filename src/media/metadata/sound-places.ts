/** What a sound says about itself belongs to it: its names, its year, its cover, its words. Only where it was made stays here. */
import { type Patch, readBytes } from "./patches";
import { tiffPatches } from "./tiff";

/** So phones, recorders and the programs that convert their files call it. */
export const NAMES_PLACE = /location|latitude|longitude|iso6709|gps/i;
/** Only with long words: short ones may stand in a cover by chance. */
const IN_XML = /(?:location|latitude|longitude)[\w:]*(?:>|=")([^<"]+)/gi;
const EXIF = "Exif\0\0";

/** Those in the midst of a longer note: in the XML of recorders and programs, and in a photo that is the cover. */
export async function placesWithin(file: Blob, start: number, end: number): Promise<Patch[]> {
  // A letter for each byte.
  const text = new TextDecoder("latin1").decode(await readBytes(file, start, end));
  const words = [...text.matchAll(IN_XML)].map(({ 0: whole, 1: place = "", index }) => ({
    at: start + index + whole.length - place.length,
    bytes: new Uint8Array(place.length).fill(32),
  }));
  const exif = text.indexOf(EXIF);
  if (exif < 0) return words;
  const first = start + exif + EXIF.length;
  const photo = await tiffPatches(file.slice(first, end)).catch(() => []);
  return [...words, ...photo.map(({ at, bytes }) => ({ at: first + at, bytes }))];
}
