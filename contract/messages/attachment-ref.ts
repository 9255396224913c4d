/** What a message says of each of its files: where the sealed bytes are, and all that is needed to open them. */
import * as v from "valibot";
import { integer, lenientAbsent, nullAsAbsent, record, text } from "../reading/record";

const size = v.pipe(integer, v.minValue(0));
const pixels = v.pipe(integer, v.minValue(1), v.maxValue(32_768));

const sealedFile = {
  /** The service's id of the ciphertext. */
  id: v.pipe(text(128), v.minLength(1)),
  name: text(512),
  /** Base64, like the nonce and the hash. */
  key: text(64),
  nonce: text(32),
  /** Of the ciphertext. */
  sha256: text(64),
};

export const AttachmentThumbnailRef = record({
  ...sealedFile,
  mime: v.picklist(["image/jpeg", "image/png", "image/webp"]),
  size: v.pipe(integer, v.minValue(1), v.maxValue(131_072)),
});
export type AttachmentThumbnailRef = v.InferOutput<typeof AttachmentThumbnailRef>;

export const AttachmentRef = record({
  ...sealedFile,
  /** As the sender named it: to be normalised before use. */
  mime: text(255),
  /** Of the plain file, in bytes. */
  size,
  voice: nullAsAbsent(v.boolean()),
  /** Of a voice message, a video or a sound. */
  durationMs: nullAsAbsent(size),
  /** The bytes of each chunk; a file without it was sealed in one piece. */
  chunk: nullAsAbsent(v.pipe(integer, v.minValue(1024), v.maxValue(16_777_216))),
  w: nullAsAbsent(pixels),
  h: nullAsAbsent(pixels),
  thumbnail: lenientAbsent(AttachmentThumbnailRef),
});
export type AttachmentRef = v.InferOutput<typeof AttachmentRef>;
