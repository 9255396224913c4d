/**
 * The pictures of people, groups and communities, as they were sent. None is kept that takes more room on the screen
 * than it is there for: everybody who meets it has to draw it. Large ones lie beside the records as files, so that
 * nobody has to wait while others send them and look at them.
 */
import { randomUUID } from "node:crypto";
import { createReadStream, mkdirSync } from "node:fs";
import { open, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { type PictureUse, pictureFault } from "../contract/pictures/picture-rules";
import { measurePicture } from "../contract/pictures/picture-size";
import { ApiFailure } from "./failure";
import { Answer, type Call } from "./http";
import type { Service } from "./service";
import { syncLargeFile } from "./store/syncing";
import { StreamedAnswer } from "./streamed-answer";

export type PictureType = "image/jpeg" | "image/png" | "image/gif" | "image/webp";

interface PictureRecord {
  id: string;
  type: PictureType | "video/mp4";
  /** In base64, or the name of the file that holds them. */
  bytes: string | { file: string };
}

/** Bytes that somebody has sent. Large ones are in a file already. */
export interface Sent {
  bytes: Buffer;
  file: string | null;
}

const LARGEST_IN_RECORD = 512 * 1024;
const NO_PICTURE = new ApiFailure(404, "not_found", "There is no picture.");

/** How the bytes of each kind begin; a WebP's say so a little later. */
const SIGNATURES: readonly (readonly [PictureType, start: string, then?: string])[] = [
  ["image/jpeg", "ffd8ff"],
  ["image/png", "89504e470d0a1a0a"],
  ["image/gif", "474946383761"],
  ["image/gif", "474946383961"],
  ["image/webp", "52494646", "57454250"],
];

function pictureTables({ store }: Service) {
  return {
    pictures: store.largeTable<PictureRecord>("pictures"),
    /** By their names: those that a record leads to. */
    files: store.largeTable<{ id: string }>("picture_files"),
  };
}

function folderOf({ folder }: Service): string {
  return join(folder, "pictures");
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
export async function receivePicture<Value>(
  service: Service,
  call: Call,
  { still, moving }: { still: number; moving: number },
  change: (sent: Sent) => Value,
): Promise<Value> {
  const bytes = await call.bytes(moving);
  const isMoving = ["image/gif", "image/webp"].includes(pictureType(bytes));
  if (isMoving || bytes.length <= still) return withSent(service, bytes, change);
  throw new ApiFailure(413, "too_large", "That picture is too large.", { limit: still });
}

/** Writes large bytes before the change that shows them. A change that isn't made leaves nothing of them. */
export async function withSent<Value>(
  service: Service,
  bytes: Buffer,
  change: (sent: Sent) => Value,
): Promise<Value> {
  if (bytes.length <= LARGEST_IN_RECORD) return change({ bytes, file: null });
  const file = randomUUID();
  const path = join(folderOf(service), file);
  mkdirSync(folderOf(service), { recursive: true, mode: 0o700 });
  try {
    await writeSynced(path, bytes);
    return change({ bytes, file });
  } finally {
    if (!pictureTables(service).files.get(file)) await rm(path, { force: true });
  }
}

async function writeSynced(path: string, bytes: Buffer): Promise<void> {
  const file = await open(path, "w", 0o600);
  try {
    await file.writeFile(bytes);
    await syncLargeFile(file);
  } finally {
    await file.close();
  }
}

export function keepPicture(service: Service, id: string, use: PictureUse, sent: Buffer | Sent): void {
  const bytes = Buffer.isBuffer(sent) ? sent : sent.bytes;
  const type = pictureType(bytes);
  const size = measurePicture(bytes);
  const fault = size ? pictureFault(size, use) : "That picture is damaged.";
  if (fault) throw new ApiFailure(400, "invalid_picture", fault);
  keepBytes(service, id, type, Buffer.isBuffer(sent) ? { bytes, file: null } : sent);
}

/** For what is known to be of this type. It takes the place of what was kept by this id. */
export function keepBytes(
  service: Service,
  id: string,
  type: PictureRecord["type"],
  { bytes, file }: Sent,
): void {
  const { pictures, files } = pictureTables(service);
  service.store.together(() => {
    removePicture(service, id);
    pictures.put({ id, type, bytes: file === null ? bytes.toString("base64") : { file } });
    if (file !== null) files.put({ id: file });
  });
}

export function removePicture(service: Service, id: string): void {
  const { pictures, files } = pictureTables(service);
  const known = pictures.get(id);
  if (!known) return;
  service.store.together(() => {
    pictures.remove(id);
    if (typeof known.bytes === "string") return;
    const { file } = known.bytes;
    files.remove(file);
    service.store.afterwards(() => void removeFile(service, file));
  });
}

async function removeFile(service: Service, file: string): Promise<void> {
  await rm(join(folderOf(service), file), { force: true }).catch((error) => service.log(String(error)));
}

export async function answerPicture(service: Service, id: string): Promise<Answer> {
  const picture = pictureTables(service).pictures.get(id);
  if (!picture) throw NO_PICTURE;
  const headers = { "content-type": picture.type, "x-content-type-options": "nosniff" };
  if (typeof picture.bytes === "string") {
    return new Answer(200, headers, Buffer.from(picture.bytes, "base64"));
  }
  const path = join(folderOf(service), picture.bytes.file);
  const { size } = await stat(path).catch((error) => {
    // Another one has taken its place meanwhile.
    throw error.code === "ENOENT" ? NO_PICTURE : error;
  });
  return new StreamedAnswer(200, headers, size, (sent) => createReadStream(path, { end: sent - 1 }));
}

/** Each picture has a number of its own, by which pages keep it. */
export function nextRevision(service: Service, before: number | null): number {
  return Math.max(service.now(), (before ?? 0) + 1);
}
