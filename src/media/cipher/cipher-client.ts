/** The page's side of sealing and opening large files: one worker does it, or the page where there are no workers. */
import { AttachmentFormatError } from "../../../contract/crypto/aes-gcm";
import { ReadableError } from "../../application/readable-error";
import { type AnnouncedFile, CipherCancelled, type SealedFile } from "./chunked-cipher";
import type { AttachmentKey } from "./chunked-format";
import type { CipherReply, CipherRequest, JobRequest, JobResults } from "./cipher-messages";
import { runJob } from "./cipher-worker-jobs";

export interface CipherOptions {
  /**
   * An abort takes effect between chunks, so the promise rejects a little after it, not at once.
   */
  signal?: AbortSignal;
  /** Bytes of the ciphertext. */
  onProgress?: (done: number) => void;
}

/**
 * One entry lives from the posting of a request until its result or error arrives; progress leaves
 * it in place.
 */
interface PendingJob {
  resolve(result: SealedFile | Blob): void;
  reject(error: Error): void;
  onProgress?: (done: number) => void;
}

const pendingCipherJobs = new Map<number, PendingJob>();
/**
 * Isn't reset when the worker is replaced, so a late reply from the old one can't settle a newer
 * job.
 */
let lastJob = 0;
/** Undefined before the first job and after the worker has died, null where there are no workers. */
let worker: Worker | null | undefined;

export function encryptChunkedViaWorker(
  file: Blob,
  key: AttachmentKey,
  chunk: number,
  options?: CipherOptions,
): Promise<SealedFile> {
  // Key and nonce are spread flat into the request, and runJob puts them together again. A
  // CryptoKey can be cloned into a worker, so the raw key needn't be sent.
  return runCipherJob({ op: "encrypt", ...key, file, chunk }, options);
}

export function decryptChunkedViaWorker(
  blob: Blob,
  key: AttachmentKey,
  file: AnnouncedFile & { mime: string },
  options?: CipherOptions,
): Promise<Blob> {
  return runCipherJob({ op: "decrypt", ...key, ...file, blob }, options);
}

async function runCipherJob<Op extends JobRequest["op"]>(
  request: Extract<JobRequest, { op: Op }>,
  { signal, onProgress }: CipherOptions = {},
): Promise<JobResults[Op]> {
  // A signal that has already aborted fires no further event, so the listener below would miss it.
  if (signal?.aborted) throw new CipherCancelled();
  const cipher = getCipherWorker();
  if (!cipher) {
    // On the page the signal is asked directly before each chunk, and progress is passed on
    // without being thinned out.
    const job = { onProgress: (done: number) => onProgress?.(done), isCancelled: () => !!signal?.aborted };
    return (await runJob(request, job)) as JobResults[Op];
  }
  lastJob += 1;
  const id = lastJob;
  const post = (message: CipherRequest) => cipher.postMessage(message);
  // This only asks. The promise settles when the worker answers, usually with "cancelled", but
  // with the result if the job was finished first.
  const cancel = () => post({ id, op: "cancel" });
  signal?.addEventListener("abort", cancel);
  try {
    const result = await new Promise<SealedFile | Blob>((resolve, reject) => {
      pendingCipherJobs.set(id, { resolve, reject, onProgress });
      post({ id, ...request });
    });
    return result as JobResults[Op];
  } finally {
    // A signal may outlive the job. A cancel sent after the end would leave its number in the
    // worker's set, where only an ending job removes it.
    signal?.removeEventListener("abort", cancel);
  }
}

export function getCipherWorker(): Worker | null {
  // Null counts as an answer and isn't tried again; only undefined starts a worker.
  if (worker === undefined) worker = startWorker();
  return worker;
}

function startWorker(): Worker | null {
  try {
    const started = new Worker(new URL("./cipher-worker.ts", import.meta.url), {
      type: "module",
      name: "vantro-cipher",
    });
    started.onmessage = ({ data }: MessageEvent<CipherReply>) => settle(data);
    started.onerror = () => {
      started.terminate();
      // The next job starts a new worker. Those that were under way aren't repeated but rejected.
      worker = undefined;
      failPendingJobs();
    };
    return started;
  } catch {
    return null;
  }
}

function settle(reply: CipherReply): void {
  const job = pendingCipherJobs.get(reply.id);
  // Jobs that were given up when their worker died are no longer here.
  if (!job) return;
  if ("progress" in reply) {
    job.onProgress?.(reply.progress);
    return;
  }
  pendingCipherJobs.delete(reply.id);
  if ("result" in reply) job.resolve(reply.result);
  else job.reject(errorOf(reply.error, reply.envelope));
}

function errorOf(message: string, isFileAtFault: boolean): Error {
  // Error classes don't survive the way between threads. This text must stay the same as the
  // message of CipherCancelled, or a cancelled job would look like a failed one.
  if (message === "cancelled") return new CipherCancelled();
  return isFileAtFault ? new AttachmentFormatError(message) : new Error(message);
}

function failPendingJobs(): void {
  // Copied first, because clearing the map would leave nothing to reject.
  const jobs = [...pendingCipherJobs.values()];
  pendingCipherJobs.clear();
  for (const { reject } of jobs) reject(new ReadableError("The encryption worker stopped. Try again."));
}
