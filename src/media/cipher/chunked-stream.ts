/** Opens a large file while it arrives, so that it can go to the disk without ever being held whole. */
import { sha256 as incrementalSha256 } from "@noble/hashes/sha2.js";
import { AttachmentFormatError } from "../../../contract/crypto/aes-gcm";
import { type Bytes, toBase64 } from "../../../contract/crypto/bytes";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { checkIntegrity } from "./chunked-cipher";
import { CHUNK_TAG_BYTES, checkChunkSize, chunkCount, importRefKey, openChunk } from "./chunked-format";
import { piecesOf } from "./pieces";

/**
 * `sink` gets the plain chunks in order, each when it has taken the one before. Only when this ends without a failure
 * were they the whole file.
 */
export async function decryptChunkedStream(
  arriving: AsyncIterable<Uint8Array>,
  ref: AttachmentRef,
  sink: (plain: Bytes) => Promise<void>,
): Promise<void> {
  const { size, chunk = 0, sha256 } = ref;
  checkChunkSize(chunk);
  const key = await importRefKey(ref);
  const count = chunkCount(size, chunk);
  const hash = incrementalSha256.create();
  let index = 0;
  for await (const piece of piecesOf(arriving, chunk + CHUNK_TAG_BYTES)) {
    if (index === count) throw new AttachmentFormatError("attachment longer than announced");
    hash.update(piece);
    await sink(await openChunk(key, piece, index, index === count - 1));
    index++;
  }
  if (index < count) throw new AttachmentFormatError("attachment truncated");
  checkIntegrity(toBase64(hash.digest()), sha256);
}
