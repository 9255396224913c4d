/**
 * Photos and films of cameras tell where, when and with what they were made. Takes that out of them without encoding them
 * anew: what they show and say, how they are turned and their colours stay.
 */
import { SNIFFED_BYTES, sniffAttachmentMime } from "../file-types";
import { boxedPicturePatches } from "./boxed-picture";
import { filmPatches } from "./film";
import { cleanJpeg } from "./jpeg";
import { type Patch, patchedParts, readBytes } from "./patches";

/** Null where there is nothing to take out. */
type Cleaner = (file: Blob) => Promise<BlobPart[] | null>;

const cleanPhoto: Cleaner = async (file) => {
  const parts = cleanJpeg(await readBytes(file, 0, file.size));
  return parts.reduce((sum, part) => sum + part.length, 0) === file.size ? null : parts;
};

const patched =
  (find: (file: Blob) => Promise<Patch[]>): Cleaner =>
  async (file) => {
    const patches = await find(file);
    return patches.length > 0 ? patchedParts(file, patches) : null;
  };

const CLEANERS: ReadonlyMap<string, Cleaner> = new Map([
  ["image/jpeg", cleanPhoto],
  ["image/avif", patched(boxedPicturePatches)],
  ["image/heic", patched(boxedPicturePatches)],
  ["video/mp4", patched(filmPatches)],
  ["video/quicktime", patched(filmPatches)],
]);

/** Films and pictures in older or rarer forms, by the endings of their names. */
const UNCLEANED = /\.(?:arw|asf|avi|cr[23]|dng|flv|jp2|jxl|m2ts|mpe?g|nef|psd|raf|svg|tiff?|vob|wmv)$/i;

/** Whether such a file goes out with all that it says about itself. */
export const mayTellPlace = (name: string): boolean => UNCLEANED.test(name);

/** Told by its bytes: whoever chose it may call it anything. */
async function cleanedParts(file: Blob): Promise<BlobPart[] | null> {
  const start = await readBytes(file, 0, SNIFFED_BYTES);
  const type = sniffAttachmentMime(start, file.type.toLowerCase());
  return CLEANERS.get(type)?.(file) ?? null;
}

/** The file itself where there is nothing to take out, or where its bytes make no sense. */
export async function withoutMetadata(file: File): Promise<File> {
  const { name, type, lastModified } = file;
  const parts = await cleanedParts(file).catch(() => null);
  return parts ? new File(parts, name, { type, lastModified }) : file;
}
