/** What a picture or clip is by its own bytes, as far as the service must know before it passes it on to others. */
import { measurePicture } from "../../contract/pictures/picture-size";

export interface PictureForm {
  kind: "png" | "gif" | "webp";
  width: number;
  height: number;
  isMoving: boolean;
}

/** Null for what isn't one of these pictures. */
export function pictureForm(bytes: Buffer): PictureForm | null {
  const head = bytes.toString("latin1", 0, 12);
  const kind = (head.startsWith("\x89PNG") && "png") || (head.startsWith("GIF8") && "gif");
  const size = measurePicture(bytes);
  if (!size || !(kind || head.endsWith("WEBP"))) return null;
  const { width, height, frames } = size;
  return { kind: kind || "webp", width, height, isMoving: frames > 1 };
}

export function isClip(bytes: Buffer): boolean {
  return bytes.toString("latin1", 4, 8) === "ftyp" || bytes.toString("hex", 0, 4) === "1a45dfa3";
}
