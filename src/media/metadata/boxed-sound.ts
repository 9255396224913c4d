/** Sounds of phones and music shops are made of the same boxes as films. */
import { lettersAt } from "../../../contract/pictures/letters";
import { type Box, boxesIn } from "./boxes";
import { blankCover } from "./covers";
import { emptied, readFilm } from "./film";
import { type Patch, readBytes } from "./patches";
import { type BlankPlaces, blankedPart, blankXml, NAMES_PLACE } from "./sound-places";

const PLACES: ReadonlySet<string> = new Set(["\xa9xyz", "loci"]);
const HOLDERS: ReadonlySet<string> = new Set(["udta", "meta", "ilst", "covr"]);
/** The covers, each in a box within theirs, and the XML of programs. */
const BLANKED: ReadonlyMap<string, BlankPlaces> = new Map([
  ["data", blankCover],
  ["uuid", blankXml],
  ["XMP_", blankXml],
]);
/** Has a name of its own inside, before its data. */
const NAMED = "----";
const LONGEST_NAME = 256;

export async function boxedSoundPatches(file: Blob): Promise<Patch[]> {
  const { notes } = await readFilm(file);
  return (await Promise.all(notes.map((note) => placesIn(file, note, [])))).flat();
}

/** Some notes have a number instead of a name, which counts the keys that stand before them. */
async function placesIn(file: Blob, box: Box, keys: readonly string[]): Promise<Patch[]> {
  const { name, content, end } = box;
  const blankPlaces = BLANKED.get(name);
  if (blankPlaces) return blankedPart(file, content, end, blankPlaces);
  if (!HOLDERS.has(name)) {
    const number = Array.from(name).reduce((sum, letter) => sum * 256 + letter.charCodeAt(0), 0);
    const ownName = name === NAMED ? await nameIn(file, box) : (keys[number - 1] ?? "");
    return PLACES.has(name) || NAMES_PLACE.test(ownName) ? emptied(box) : [];
  }
  // In most files the version of this one comes first.
  const hasVersion =
    name === "meta" && lettersAt(await readBytes(file, content, content + 8), 4, 4) !== "hdlr";
  const inside = await boxesIn(file, hasVersion ? content + 4 : content, end);
  const list = inside.find((part) => part.name === "keys");
  const known = list ? await readKeys(file, list) : keys;
  return (await Promise.all(inside.map((part) => placesIn(file, part, known)))).flat();
}

async function nameIn(file: Blob, { content, end }: Box): Promise<string> {
  const start = await readBytes(file, content, Math.min(end, content + LONGEST_NAME));
  return lettersAt(start, 0, LONGEST_NAME).split("data")[0] ?? "";
}

async function readKeys(file: Blob, { content, end }: Box): Promise<string[]> {
  // Their version and their number come first.
  const keys = await boxesIn(file, content + 8, end);
  return Promise.all(
    keys.map(async (key) => lettersAt(await readBytes(file, key.content, key.end), 0, LONGEST_NAME)),
  );
}
