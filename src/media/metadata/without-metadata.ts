/**
 * Photos and films tell where, when and with what they were taken. Takes that out of them without encoding them anew:
 * what they show, how they are turned and their colours stay.
 */
import { boxedPicturePatches } from "./boxed-picture";
import { filmPatches } from "./film";
import { cleanJpeg } from "./jpeg";
import { type Patch, patchedParts, readBytes } from "./patches";
import { cleanPng } from "./png";
import { webmPatches } from "./webm";
import { cleanWebp } from "./webp";

/** Null where there is nothing to take out. */
type Cleaner = (file: Blob) => Promise<BlobPart[] | null>;

const rebuilt =
  (clean: (bytes: Uint8Array<ArrayBuffer>) => Uint8Array<ArrayBuffer>[]): Cleaner =>
  async (file) => {
    const parts = clean(await readBytes(file, 0, file.size));
    return parts.reduce((sum, part) => sum + part.length, 0) === file.size ? null : parts;
  };

const patched =
  (find: (file: Blob) => Promise<Patch[]>): Cleaner =>
  async (file) => {
    const patches = await find(file);
    return patches.length > 0 ? patchedParts(file, patches) : null;
  };

const CLEANERS: ReadonlyMap<string, Cleaner> = new Map([
  ["image/jpeg", rebuilt(cleanJpeg)],
  ["image/png", rebuilt(cleanPng)],
  ["image/webp", rebuilt(cleanWebp)],
  ["image/avif", patched(boxedPicturePatches)],
  ["image/heic", patched(boxedPicturePatches)],
  ["video/mp4", patched(filmPatches)],
  ["video/quicktime", patched(filmPatches)],
  ["video/webm", patched(webmPatches)],
]);

/** The file itself where there is nothing to take out, or where its bytes make no sense. */
export async function withoutMetadata(file: File): Promise<File> {
  const { name, type, lastModified } = file;
  const parts = await CLEANERS.get(type)?.(file).catch(() => null);
  return parts ? new File(parts, name, { type, lastModified }) : file;
}
