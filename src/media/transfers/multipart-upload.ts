/** Uploads a large file in parts, a few at a time. Parts that the service has already aren't sent again. */
import { ApiError } from "../../application/api/api";
import { sha256Of } from "../cipher/chunked-cipher";
import { putSigned, type Sending } from "./signed-put";
import type { SignedUpload, UploadApi, UploadedPart } from "./upload-api";

const PARTS_AT_ONCE = 3;

export interface PartedUpload extends Sending {
  api: UploadApi;
  uploadId: string;
  ciphertext: Blob;
  partSize: number;
  /** An earlier attempt may have left parts. */
  isResumed: boolean;
}

/**
 * The hash is empty until the part is hashed for sending or matched with a stored one.
 */
interface Part {
  /** From 1. */
  n: number;
  body: Blob;
  sha256: string;
  /**
   * Bytes sent so far. After the stored parts are marked, 0 means that the part still has to go
   * out.
   */
  sent: number;
}

/** Answers what the service needs to put the parts together. */
export async function uploadParts(upload: PartedUpload): Promise<UploadedPart[]> {
  const { api, uploadId, signal } = upload;
  const parts = cutIntoParts(upload);
  const report = () => upload.onProgress(parts.reduce((sum, { sent }) => sum + sent, 0));
  if (upload.isResumed) {
    await markStored(parts, api, uploadId);
    report();
  }

  // Has to follow the marking above, which sets stored parts to their full size.
  const missing = parts.filter(({ sent }) => sent === 0);
  const failed = new AbortController();
  // Fires when the caller cancels or when one of the senders fails.
  const stop = signal ? AbortSignal.any([signal, failed.signal]) : failed.signal;
  const sendMissing = async () => {
    // The senders share this queue. Taking a part involves no waiting, so two of them can't get
    // the same one.
    for (let part = missing.shift(); part; part = missing.shift()) {
      const { body } = part;
      part.sha256 = await sha256Of(body);
      const onProgress = (sent: number) => {
        part.sent = sent;
        report();
      };
      // The spread comes first, so that the part's own progress and the joint signal replace those
      // of the whole upload.
      await putSigned(() => sign(upload, part), body, { ...upload, onProgress, signal: stop });
      onProgress(body.size);
    }
  };
  const senders = Array.from({ length: PARTS_AT_ONCE }, sendMissing);
  try {
    await Promise.all(senders);
  } finally {
    // After a failure the other senders are stopped and waited for, so none still runs when the
    // caller hears of it. After success this changes nothing.
    failed.abort();
    await Promise.allSettled(senders);
  }

  // Asked only now, so that the list covers parts of an earlier attempt as well as new ones.
  const etags = new Map((await api.storedParts(uploadId)).map(({ n, etag }) => [n, etag]));
  return parts.map(({ n, sha256 }) => ({ n, etag: etags.get(n) ?? "", sha256 }));
}

function cutIntoParts({ ciphertext, partSize }: PartedUpload): Part[] {
  // 25 bytes in parts of 10 make three, the last with 5. An empty file still makes one part.
  const count = Math.max(1, Math.ceil(ciphertext.size / partSize));
  return Array.from({ length: count }, (_, index) => {
    const body = ciphertext.slice(index * partSize, (index + 1) * partSize);
    return { n: index + 1, body, sha256: "", sent: 0 };
  });
}

/** A part counts as stored only when the service has the very same bytes. */
async function markStored(parts: readonly Part[], api: UploadApi, uploadId: string): Promise<void> {
  for (const stored of await api.storedParts(uploadId)) {
    const part = parts[stored.n - 1];
    // The size is compared first, which spares hashing a part that can't match. A number beyond
    // the parts finds none and is skipped too.
    if (part?.body.size !== stored.size || (await sha256Of(part.body)) !== stored.sha256) continue;
    part.sha256 = stored.sha256;
    part.sent = part.body.size;
  }
}

async function sign({ api, uploadId }: PartedUpload, { n, body, sha256 }: Part): Promise<SignedUpload> {
  const signed = await api.signPart(uploadId, { n, size: body.size, sha256 });
  if (!signed) throw new ApiError(500, "server", "The server didn't sign the upload.");
  return signed;
}
