/**
 * The pictures of people, groups and communities, as they were sent. None is kept that takes more room on the screen
 * than it is there for: everybody who meets it has to draw it.
 */
import { type PictureUse, pictureFault } from "../contract/pictures/picture-rules";
import { measurePicture } from "../contract/pictures/picture-size";
import { ApiFailure } from "./failure";
import { Answer, type Call } from "./http";
import type { Service } from "./service";

export type PictureType = "image/jpeg" | "image/png" | "image/gif" | "image/webp";

interface PictureRecord {
  id: string;
  type: PictureType;
  /** In base64. */
  bytes: string;
}

/** How the bytes of each kind begin; a WebP's say so a little later. */
const SIGNATURES: readonly (readonly [PictureType, start: string, then?: string])[] = [
  ["image/jpeg", "ffd8ff"],
  ["image/png", "89504e470d0a1a0a"],
  ["image/gif", "474946383761"],
  ["image/gif", "474946383961"],
  ["image/webp", "52494646", "57454250"],
];

function pictureTable({ store }: Service) {
  return store.largeTable<PictureRecord>("pictures");
}

/** Only what is a picture by its own bytes: others will open it. */
export function pictureType(bytes: Buffer): PictureType {
  const type = findPictureType(bytes);
  if (!type) throw new ApiFailure(400, "invalid_picture", "That file isn't a picture.");
  return type;
}

export function findPictureType(bytes: Buffer): PictureType | undefined {
  const head = bytes.toString("hex", 0, 12);
  return SIGNATURES.find(([, start, then = ""]) => head.startsWith(start) && head.endsWith(then))?.[0];
}

/** Moving pictures come as they are, and take more room. */
export async function receivePicture(
  call: Call,
  { still, moving }: { still: number; moving: number },
): Promise<Buffer> {
  const bytes = await call.bytes(moving);
  const isMoving = ["image/gif", "image/webp"].includes(pictureType(bytes));
  if (isMoving || bytes.length <= still) return bytes;
  throw new ApiFailure(413, "too_large", "That picture is too large.", { limit: still });
}

export function keepPicture(service: Service, id: string, use: PictureUse, bytes: Buffer): void {
  const type = pictureType(bytes);
  const size = measurePicture(bytes);
  const fault = size ? pictureFault(size, use) : "That picture is damaged.";
  if (fault) throw new ApiFailure(400, "invalid_picture", fault);
  pictureTable(service).put({ id, type, bytes: bytes.toString("base64") });
}

export function removePicture(service: Service, id: string): void {
  pictureTable(service).remove(id);
}

export function answerPicture(service: Service, id: string): Answer {
  const picture = pictureTable(service).get(id);
  if (!picture) throw new ApiFailure(404, "not_found", "There is no picture.");
  const headers = { "content-type": picture.type, "x-content-type-options": "nosniff" };
  return new Answer(200, headers, Buffer.from(picture.bytes, "base64"));
}

/** Each picture has a number of its own, by which pages keep it. */
export function nextRevision(service: Service, before: number | null): number {
  return Math.max(service.now(), (before ?? 0) + 1);
}
