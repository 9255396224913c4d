/**
 * Photos and films tell where, when and with what they were made. Takes that out of them without encoding them anew: what
 * they show and say, how they are turned and their colours stay. Sounds lose only the place.
 */
import { startsWith } from "../../../contract/pictures/letters";
import { SNIFFED_BYTES, sniffAttachmentMime } from "../file-types";
import { boxedPicturePatches } from "./boxed-picture";
import { boxedSoundPatches } from "./boxed-sound";
import { REBUILT_PICTURES } from "./covers";
import { filmPatches } from "./film";
import { flacPatches } from "./flac";
import { mp3Patches } from "./mp3";
import { oggPatches } from "./ogg";
import { type Patch, patchedParts, readBytes } from "./patches";
import { tiffPatches } from "./tiff";
import { wavPatches } from "./wav";
import { webmPatches, webmSoundPatches } from "./webm";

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
  ...Array.from(REBUILT_PICTURES, ([type, clean]) => [type, rebuilt(clean)] as const),
  ["image/avif", patched(boxedPicturePatches)],
  ["image/heic", patched(boxedPicturePatches)],
  ["video/mp4", patched(filmPatches)],
  ["video/quicktime", patched(filmPatches)],
  ["video/webm", patched(webmPatches)],
  ["audio/mp4", patched(boxedSoundPatches)],
  ["audio/webm", patched(webmSoundPatches)],
  ["audio/mpeg", patched(mp3Patches)],
  ["audio/ogg", patched(oggPatches)],
  ["audio/wav", patched(wavPatches)],
]);

/** Those that no message shows, and that are sent as files without a type. */
const UNSHOWN: readonly (readonly [start: string, clean: Cleaner])[] = [
  ["II*\0", patched(tiffPatches)],
  ["MM\0*", patched(tiffPatches)],
  ["fLaC", patched(flacPatches)],
];

/** Films, sounds and pictures in older or rarer forms, by the endings of their names. */
const UNCLEANED = /\.(?:ai[fc]f?|amr|asf|avi|cr3|flv|jp2|jxl|m2ts|mpe?g|psd|raf|svg|vob|wm[av])$/i;

/** Whether such a file goes out with all that it says about itself. */
export const mayTellPlace = (name: string): boolean => UNCLEANED.test(name);

/** Told by its bytes: whoever chose it may call it anything. */
async function cleanedParts(file: Blob): Promise<BlobPart[] | null> {
  const start = await readBytes(file, 0, SNIFFED_BYTES);
  const type = sniffAttachmentMime(start, file.type.toLowerCase());
  const clean = UNSHOWN.find(([letters]) => startsWith(start, letters))?.[1] ?? CLEANERS.get(type);
  return clean?.(file) ?? null;
}

/** The file itself where there is nothing to take out, or where its bytes make no sense. */
export async function withoutMetadata(file: File): Promise<File> {
  const { name, type, lastModified } = file;
  const parts = await cleanedParts(file).catch(() => null);
  return parts ? new File(parts, name, { type, lastModified }) : file;
}
