/** How a message shows each of its files, and how much room a picture takes before it has come. */
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import type { PictureSize } from "../../../contract/pictures/picture-size";
import { formatCount } from "../../i18n/numbers";
import { isImageAttachment, normalizeAttachmentMime } from "../file-types";

type Typed = Pick<AttachmentRef, "mime">;

export type AttachmentKind = "voice" | "image" | "video" | "audio" | "file";

export function isVideoAttachment({ mime }: Typed): boolean {
  return normalizeAttachmentMime(mime).startsWith("video/");
}

/** What the viewer shows. */
export function isGalleryMedia(file: Typed): boolean {
  return isImageAttachment(file) || isVideoAttachment(file);
}

/** The sender says that a file is a voice message; only a sound can be one. */
export function isVoiceMessageAttachment({ voice, mime }: Pick<AttachmentRef, "voice" | "mime">): boolean {
  return voice === true && mime.toLowerCase().startsWith("audio/");
}

export function attachmentKind(file: AttachmentRef): AttachmentKind {
  if (isVoiceMessageAttachment(file)) return "voice";
  if (isImageAttachment(file)) return "image";
  if (isVideoAttachment(file)) return "video";
  return normalizeAttachmentMime(file.mime).startsWith("audio/") ? "audio" : "file";
}

const MOST_LOADED_BYTES = 10_485_760;

/** Whether a picture may load without being asked for. */
export function mayLoadItself({ thumbnail, size }: AttachmentRef, autoLoadPhotos: boolean): boolean {
  return autoLoadPhotos && (thumbnail !== undefined || size <= MOST_LOADED_BYTES);
}

const WIDEST = 440;
const HIGHEST = 340;
const NARROWEST = 120;
const LOWEST = 64;
/** For a sender that didn't say. */
const USUAL = { width: 320, height: 240 };

/** The place that a picture or a video takes in a message, known before anything of it has been loaded. */
export function pictureBox({ w, h }: Pick<AttachmentRef, "w" | "h">): { width: number; height: number } {
  if (!w || !h) return USUAL;
  const scale = Math.min(1, WIDEST / w, HIGHEST / h);
  return {
    width: Math.max(NARROWEST, Math.round(w * scale)),
    height: Math.max(LOWEST, Math.round(h * scale)),
  };
}

const ALBUM_SHOWN = 4;

/** The places of the pictures in an album, row by row. Those past the fourth aren't drawn. */
export function albumRows(count: number): number[][] {
  if (count === 3) return [[0], [1, 2]];
  const places = Array.from({ length: Math.min(count, ALBUM_SHOWN) }, (_, place) => place);
  return [places.slice(0, 2), places.slice(2)].filter((row) => row.length > 0);
}

export function albumExtraCount(count: number): number {
  return Math.max(0, count - ALBUM_SHOWN);
}

/** The ending of a name, as people call the kind of file. */
export function fileKindLabel(name: string): string {
  const dot = name.lastIndexOf(".");
  return (dot < 0 ? "" : name.slice(dot + 1).toUpperCase()) || "FILE";
}

export function formatMinutesSeconds(seconds: number): string {
  if (!Number.isFinite(seconds)) return "0:00";
  const whole = Math.floor(seconds);
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, "0")}`;
}

export function formatPixels({ width, height }: PictureSize): string {
  const [across, down] = [width, height].map(formatCount);
  return `${across} × ${down} pixels`;
}
