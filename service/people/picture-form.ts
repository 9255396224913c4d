/** What a picture or clip is by its own bytes, as far as the service must know before it passes it on to others. */
import { measurePicture } from "../../contract/pictures/picture-size";
import { findPictureType } from "../pictures";

interface PictureForm {
  kind: "png" | "gif" | "webp";
  width: number;
  height: number;
  isMoving: boolean;
}

const KINDS = { "image/png": "png", "image/gif": "gif", "image/webp": "webp", "image/jpeg": null } as const;

/** Null for what isn't one of these pictures. */
export function pictureForm(bytes: Buffer): PictureForm | null {
  const type = findPictureType(bytes);
  const kind = type && KINDS[type];
  const size = measurePicture(bytes);
  if (!size || !kind) return null;
  const { width, height, frames } = size;
  return { kind, width, height, isMoving: frames > 1 };
}

export function isClip(bytes: Buffer): boolean {
  return bytes.toString("latin1", 4, 8) === "ftyp" || bytes.toString("hex", 0, 4) === "1a45dfa3";
}
