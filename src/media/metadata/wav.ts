/** A WAV is a row of chunks, each with its name and its length. */
import { lettersAt } from "../../../contract/pictures/letters";
import { mp3Patches } from "./mp3";
import { type Patch, readBytes } from "./patches";
import { blankedPart, blankXml } from "./sound-places";

/** All of them XML. */
const NOTES: ReadonlySet<string> = new Set(["iXML", "_PMX", "aXML"]);

/** Other sounds may hold some of the same chunks. */
export async function wavPatches(file: Blob, start = 12, last = file.size): Promise<Patch[]> {
  const patches: Patch[] = [];
  for (let at = start; at + 8 <= last; ) {
    const content = at + 8;
    const head = await readBytes(file, at, content);
    const end = content + new DataView(head.buffer).getUint32(4, true);
    const name = lettersAt(head, 0, 4);
    if (end <= last) {
      if (NOTES.has(name)) patches.push(...(await blankedPart(file, content, end, blankXml)));
      else if (name.toLowerCase() === "id3 ") patches.push(...(await mp3Patches(file, content)));
    }
    at = end + ((end - content) % 2);
  }
  return patches;
}
