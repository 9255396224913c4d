/** Changes in a file that leave everything else in its place, without reading the file as a whole. */

export interface Patch {
  at: number;
  bytes: Uint8Array<ArrayBuffer>;
}

/** The names in files, a byte a letter. */
export const bytesOf = (text: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(text, (letter) => letter.charCodeAt(0));

export async function readBytes(file: Blob, start: number, end: number): Promise<Uint8Array<ArrayBuffer>> {
  return new Uint8Array(await file.slice(start, end).arrayBuffer());
}

/** The patches may come in any order. Of two that overlap, the first one counts. */
export function patchedParts(file: Blob, patches: readonly Patch[]): BlobPart[] {
  const parts: BlobPart[] = [];
  let done = 0;
  for (const { at, bytes } of [...patches].sort((one, other) => one.at - other.at)) {
    if (at < done) continue;
    parts.push(file.slice(done, at), bytes);
    done = at + bytes.length;
  }
  return [...parts, file.slice(done)];
}
