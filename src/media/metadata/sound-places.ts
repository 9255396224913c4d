/** What a sound says about itself belongs to it: its names, its year, its cover, its words. Only where it was made stays here. */
import { type Patch, readBytes } from "./patches";

/** So phones, recorders and the programs that convert their files call it. Where an XML's own rules lie is no place. */
export const NAMES_PLACE = /(?<!schema)location|latitude|longitude|iso6709|gps/i;
const TAG = /<(\/?[\w:.-]+)(?![\w:.-])([^<>]*)>/g;
const ATTRIBUTE = /\s([\w:.-]+)\s*=\s*("[^"]*|'[^']*)/g;

/** Writes blanks over the places in a note, and answers whether there were any. */
export type BlankPlaces = (note: Uint8Array<ArrayBuffer>) => boolean;

export async function blankedPart(
  file: Blob,
  start: number,
  end: number,
  blankPlaces: BlankPlaces,
): Promise<Patch[]> {
  const bytes = await readBytes(file, start, end);
  return blankPlaces(bytes) ? [{ at: start, bytes }] : [];
}

/** Only what an element or an attribute calls a place: all else may be somebody's words. */
export const blankXml: BlankPlaces = (note) => {
  // A letter for each byte.
  const text = new TextDecoder("latin1").decode(note);
  const places: [start: number, end: number][] = [];
  /** By the tag that ends each. */
  const open = new Map<string, number>();
  for (const { 0: tag, 1: name = "", 2: rest = "", index } of text.matchAll(TAG)) {
    const end = index + tag.length;
    const start = open.get(name);
    if (start !== undefined) places.push([start, index]);
    open.delete(name);
    if (NAMES_PLACE.test(name) && !rest.endsWith("/")) open.set(`/${name}`, end);
    for (const { 0: whole, 1: key = "", 2: value = "", index: at } of rest.matchAll(ATTRIBUTE)) {
      const last = end - 1 - rest.length + at + whole.length;
      if (NAMES_PLACE.test(key)) places.push([last - value.length + 1, last]);
    }
  }
  for (const [start, end] of places) note.fill(32, start, end);
  return places.length > 0;
};
