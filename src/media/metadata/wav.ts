/** A WAV is a row of chunks, each with its name and its length. */
import { lettersAt } from "../../../contract/pictures/letters";
import { bytesOf, type Patch, readBytes } from "./patches";

const NOTES: ReadonlySet<string> = new Set(["bext", "iXML", "id3 ", "ID3 ", "_PMX", "aXML"]);

export async function wavPatches(file: Blob): Promise<Patch[]> {
  const patches: Patch[] = [];
  for (let at = 12; at + 8 <= file.size; ) {
    const head = await readBytes(file, at, at + 12);
    const length = new DataView(head.buffer).getUint32(4, true);
    const name = lettersAt(head, 0, 4);
    const isNote = NOTES.has(name) || name + lettersAt(head, 8, 4) === "LISTINFO";
    if (isNote && at + 8 + length <= file.size) {
      patches.push({ at, bytes: bytesOf("JUNK") }, { at: at + 8, bytes: new Uint8Array(length) });
    }
    at += 8 + length + (length % 2);
  }
  return patches;
}
