/** Where an MP4 or MOV says more than it shows: phones write the place and themselves beside the list of its tracks. */
import { startsWith } from "../../../contract/pictures/letters";
import { type Box, boxesIn } from "./boxes";
import { bytesOf, type Patch, readBytes } from "./patches";

/** "User data" and "metadata". */
const PRIVATE: ReadonlySet<string> = new Set(["udta", "meta"]);
/** By this number editing programs find their own notes, which stand beside the film. */
const PROGRAM_NOTES = "\xbe\x7a\xcf\xcb\x97\xa9\x42\xe8\x9c\x71\x99\x94\x91\xe3\xaf\xac";

/** The boxes keep their length, for the tracks say where in the file their pictures and sounds are. */
export async function filmPatches(file: Blob): Promise<Patch[]> {
  return (await privateBoxes(file)).flatMap(emptied);
}

/** The name of a piece of music, its chapters, and what tells readers which notes these are. */
const NAMES: ReadonlySet<string> = new Set([
  ...["\xa9nam", "\xa9ART", "\xa9alb", "\xa9gen", "\xa9wrt", "aART", "trkn", "disk"],
  ...["chpl", "hdlr"],
]);

/** The same of a sound, which keeps its name. */
export async function soundPatches(file: Blob): Promise<Patch[]> {
  const withoutNames = async (box: Box): Promise<Box[]> => {
    if (NAMES.has(box.name)) return [];
    if (![...PRIVATE, "ilst"].includes(box.name)) return [box];
    // The version of this one comes first.
    const first = box.content + (box.name === "meta" ? 4 : 0);
    return (await Promise.all((await boxesIn(file, first, box.end)).map(withoutNames))).flat();
  };
  return (await Promise.all((await privateBoxes(file)).map(withoutNames))).flat().flatMap(emptied);
}

async function privateBoxes(file: Blob): Promise<Box[]> {
  const inside = async (boxes: readonly Box[], name: string) => {
    const holders = boxes.filter((box) => box.name === name);
    return (await Promise.all(holders.map(({ content, end }) => boxesIn(file, content, end)))).flat();
  };
  const whole = await boxesIn(file, 0, file.size);
  const film = await inside(whole, "moov");
  const parts = [...whole, ...film, ...(await inside(film, "trak"))];
  const areNotes = await Promise.all(
    parts.map(async ({ name, content }) => {
      if (name !== "uuid") return PRIVATE.has(name);
      const number = await readBytes(file, content, content + PROGRAM_NOTES.length);
      return startsWith(number, PROGRAM_NOTES);
    }),
  );
  return parts.filter((_, index) => areNotes[index]);
}

const emptied = ({ start, content, end }: Box): Patch[] => [
  { at: start + 4, bytes: bytesOf("free") },
  { at: content, bytes: new Uint8Array(end - content) },
];
