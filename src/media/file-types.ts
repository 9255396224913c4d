/**
 * What a file really is. Names and declared types come from others or from their devices, so a type is told by the
 * file's first bytes, and only those that can be shown without running anything are kept.
 */
import { lettersAt } from "../../contract/pictures/letters";
import { entryOf } from "../../contract/reading/entry-of";

/** How many of a file's first bytes tell its type. */
export const SNIFFED_BYTES = 64;
export const OPAQUE_TYPE = "application/octet-stream";

const SHOWN_TYPES: ReadonlySet<string> = new Set([
  "image/png",
  "image/jpeg",
  "image/jpg",
  "image/gif",
  "image/webp",
  "image/avif",
  "image/heic",
  "image/heif",
  "image/bmp",
  "video/mp4",
  "video/webm",
  "video/quicktime",
  "audio/mp4",
  "audio/mpeg",
  "audio/ogg",
  "audio/webm",
  "audio/aac",
  "audio/wav",
  "audio/x-m4a",
]);

/** The type under which a received file may be shown; anything else is a file without a type. */
export function normalizeAttachmentMime(mime: string): string {
  const lower = mime.toLowerCase();
  return SHOWN_TYPES.has(lower) ? lower : OPAQUE_TYPE;
}

export function isImageAttachment({ mime }: { mime: string }): boolean {
  return normalizeAttachmentMime(mime).startsWith("image/");
}

const MEDIA_BRANDS: Readonly<Record<string, string>> = {
  avif: "image/avif",
  avis: "image/avif",
  heic: "image/heic",
  heix: "image/heic",
  hevc: "image/heic",
  hevx: "image/heic",
  heim: "image/heic",
  heis: "image/heic",
  mif1: "image/heic",
  msf1: "image/heic",
  "M4A ": "audio/mp4",
  "M4B ": "audio/mp4",
};

/** What the first bytes say, tried in this order. */
const SIGNATURES: readonly ((start: string, declared: string) => string | false)[] = [
  (start) => start.startsWith("\xff\xd8\xff") && "image/jpeg",
  (start) => start.startsWith("\x89PNG\r\n\x1a\n") && "image/png",
  (start) => /^GIF8[79]a/.test(start) && "image/gif",
  (start) => /^RIFF.{4}WEBP/s.test(start) && "image/webp",
  (start) => /^RIFF.{4}WAVE/s.test(start) && "audio/wav",
  (start) => start.startsWith("BM") && start.length >= 14 && "image/bmp",
  (start, declared) => start.slice(4, 8) === "ftyp" && typeOfBrand(start.slice(8, 12), declared),
  (start, declared) =>
    start.startsWith("\x1a\x45\xdf\xa3") && (declared === "audio/webm" ? declared : "video/webm"),
  (start) => /^\xff[\xf0\xf1\xf8\xf9]/.test(start) && "audio/aac",
  (start) => /^(?:ID3|\xff[\xe0-\xff])/.test(start) && "audio/mpeg",
  (start) => start.startsWith("OggS") && "audio/ogg",
  (start) => start.startsWith("%PDF-") && "application/pdf",
];

function typeOfBrand(brand: string, declared: string): string {
  const known = entryOf(MEDIA_BRANDS, brand);
  if (known) return known;
  if (declared === "audio/mp4") return declared;
  return brand === "qt  " ? "video/quicktime" : "video/mp4";
}

/** Types that a file may only have when its bytes say so, and documents that could run scripts. */
const CLAIMS_TO_DROP = /^(?:(?:image|video|audio)\/|text\/html\b)/;

/** `bytes` are the file's first ones; the declared type is written in lower case. */
export function sniffAttachmentMime(bytes: Uint8Array, declared: string): string {
  const start = lettersAt(bytes, 0, SNIFFED_BYTES);
  for (const read of SIGNATURES) {
    const found = read(start, declared);
    if (found) return found;
  }
  return CLAIMS_TO_DROP.test(declared) ? OPAQUE_TYPE : declared || OPAQUE_TYPE;
}
