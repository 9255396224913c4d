/** The worker's side of sealing and opening: takes requests, and answers each when it is done. */
import { AttachmentFormatError } from "../../../contract/crypto/aes-gcm";
import { type CipherJob, decryptChunks, encryptChunks } from "./chunked-cipher";
import type { CipherReply, CipherRequest, JobRequest } from "./cipher-messages";

/** Each message wakes the page. */
const PROGRESS_EVERY_MS = 100;

export function answerCipherRequests(
  reply: (reply: CipherReply) => void,
): (request: CipherRequest) => Promise<void> {
  // Shared by all requests, which may overlap: a job awaits between chunks, and a cancel message
  // can get in there.
  const cancelled = new Set<number>();
  return async ({ id, ...request }) => {
    if (request.op === "cancel") {
      // Gets no reply of its own. The job notices the number before its next chunk and then
      // answers with an error.
      cancelled.add(id);
      return;
    }
    const onProgress = seldom((progress) => reply({ id, progress }));
    try {
      reply({ id, result: await runJob(request, { onProgress, isCancelled: () => cancelled.has(id) }) });
    } catch (error) {
      const message = error instanceof Error ? error.message : "failed";
      reply({ id, error: message, envelope: error instanceof AttachmentFormatError });
    } finally {
      // Runs after success and failure alike, so the set doesn't grow with finished jobs.
      cancelled.delete(id);
    }
  };
}

export function runJob(request: JobRequest, job: CipherJob) {
  const { key, nonce } = request;
  // A decrypt request carries size, chunk, hash and type itself, so it also serves as the file's
  // description.
  if (request.op === "decrypt") return decryptChunks(request.blob, { key, nonce }, request, job);
  return encryptChunks(request.file, { key, nonce }, request.chunk, job);
}

function seldom(report: (done: number) => void): (done: number) => void {
  // Lets the first report through at any time. With reports at 0, 40 and 110 ms, the second is
  // dropped and not made up for, so the full count may never be told; the result marks the end.
  let last = Number.NEGATIVE_INFINITY;
  return (done) => {
    if (performance.now() - last < PROGRESS_EVERY_MS) return;
    last = performance.now();
    report(done);
  };
}
