/** Where an MP4 or MOV says more than it shows: phones write the place and themselves beside the list of its tracks. */
import { type Box, boxesIn } from "./boxes";
import { bytesOf } from "./letters";
import type { Patch } from "./patches";

/** "User data" and "metadata". */
const PRIVATE: ReadonlySet<string> = new Set(["udta", "meta"]);

/** The boxes keep their length, for the tracks say where in the file their pictures and sounds are. */
export async function filmPatches(file: Blob): Promise<Patch[]> {
  const inside = async (boxes: readonly Box[], name: string) => {
    const holders = boxes.filter((box) => box.name === name);
    return (await Promise.all(holders.map(({ content, end }) => boxesIn(file, content, end)))).flat();
  };
  const film = await inside(await boxesIn(file, 0, file.size), "moov");
  const parts = [...film, ...(await inside(film, "trak"))];
  return parts.filter(({ name }) => PRIVATE.has(name)).flatMap(emptied);
}

const emptied = ({ start, content, end }: Box): Patch[] => [
  { at: start + 4, bytes: bytesOf("free") },
  { at: content, bytes: new Uint8Array(end - content) },
];
