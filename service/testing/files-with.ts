import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";

/** The files that hold one of the words, in either of the ways in which a browser writes text. */
export async function filesWith(folder: string, words: readonly string[]): Promise<string[]> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const found = entries
    .filter((entry) => entry.isFile())
    .map(async ({ parentPath, name }) => {
      const content = await readFile(join(parentPath, name)).catch(emptyWhenGone);
      return words
        .filter((word) => content.includes(word) || content.includes(Buffer.from(word, "utf16le")))
        .map((word) => `${word} in ${name}`);
    });
  return (await Promise.all(found)).flat();
}

/** A running browser makes files and removes them all the time. */
function emptyWhenGone(error: NodeJS.ErrnoException): Buffer {
  if (error.code === "ENOENT") return Buffer.alloc(0);
  throw error;
}
