/** Where an MP4 or MOV says more than it shows: phones write the place and themselves beside the list of its tracks. */
import { startsWith } from "../../../contract/pictures/letters";
import { type Box, boxesIn, insideOf } from "./boxes";
import { dataTrackPatches } from "./data-tracks";
import { bytesOf, type Patch, readBytes } from "./patches";

/** "User data" and "metadata". */
const PRIVATE: ReadonlySet<string> = new Set(["udta", "meta"]);
/** By this number editing programs find their own notes, which stand beside the film. */
const PROGRAM_NOTES = "\xbe\x7a\xcf\xcb\x97\xa9\x42\xe8\x9c\x71\x99\x94\x91\xe3\xaf\xac";

/** The boxes keep their length, for the tracks say where in the file their pictures and sounds are. */
export async function filmPatches(file: Blob): Promise<Patch[]> {
  const { notes, tracks } = await readFilm(file);
  return [...notes.flatMap(emptied), ...(await dataTrackPatches(file, tracks))];
}

/** With the boxes of each track. */
async function readFilm(file: Blob): Promise<{ notes: Box[]; tracks: Box[][] }> {
  const whole = await boxesIn(file, 0, file.size);
  const film = await insideOf(file, whole, "moov");
  const tracks = await Promise.all(
    film.filter(({ name }) => name === "trak").map(({ content, end }) => boxesIn(file, content, end)),
  );
  const parts = [...whole, ...film, ...tracks.flat()];
  const areNotes = await Promise.all(
    parts.map(async ({ name, content }) => {
      if (name !== "uuid") return PRIVATE.has(name);
      const number = await readBytes(file, content, content + PROGRAM_NOTES.length);
      return startsWith(number, PROGRAM_NOTES);
    }),
  );
  return { notes: parts.filter((_, index) => areNotes[index]), tracks };
}

const emptied = ({ start, content, end }: Box): Patch[] => [
  { at: start + 4, bytes: bytesOf("free") },
  { at: content, bytes: new Uint8Array(end - content) },
];
