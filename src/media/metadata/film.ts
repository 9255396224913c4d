/** Where an MP4 or MOV says more than it shows: phones write the place and themselves beside the list of its tracks. */
import { type Box, boxesIn, insideOf } from "./boxes";
import { bytesOf, type Patch } from "./patches";

/** "User data" and "metadata". */
const PRIVATE: ReadonlySet<string> = new Set(["udta", "meta"]);

/** The boxes keep their length, for the tracks say where in the file their pictures and sounds are. */
export async function filmPatches(file: Blob): Promise<Patch[]> {
  const whole = await boxesIn(file, 0, file.size);
  const film = await insideOf(file, whole, "moov");
  const tracks = await Promise.all(
    film.filter(({ name }) => name === "trak").map(({ content, end }) => boxesIn(file, content, end)),
  );
  return [...whole, ...film, ...tracks.flat()].filter(({ name }) => PRIVATE.has(name)).flatMap(emptied);
}

const emptied = ({ start, content, end }: Box): Patch[] => [
  { at: start + 4, bytes: bytesOf("free") },
  { at: content, bytes: new Uint8Array(end - content) },
];
