/** How much longer sealing a large file takes than hashing its ciphertext, which nothing can be faster than. */
import { sha256 } from "@noble/hashes/sha2.js";
import { encryptChunks } from "../cipher/chunked-cipher";
import { importAttachmentKey } from "../cipher/chunked-format";
import { DEFAULT_CHUNK_BYTES } from "../limits";

const CHUNKS = 256;
const ROUNDS = 10;

export async function sealingRatio(): Promise<number> {
  const key = await importAttachmentKey(new Uint8Array(32), new Uint8Array(12), "encrypt");
  const chunk = new Uint8Array(DEFAULT_CHUNK_BYTES).fill(1);
  const file = new Blob(Array.from({ length: CHUNKS }, () => chunk));
  const job = { onProgress: () => {}, isCancelled: () => false };
  const hashing: number[] = [];
  const sealing: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    hashing.push(await timeOf(() => hashAlone(chunk)));
    sealing.push(await timeOf(() => encryptChunks(file, key, DEFAULT_CHUNK_BYTES, job)));
  }
  // What else runs on the machine only ever adds time.
  return Math.min(...sealing) / Math.min(...hashing);
}

async function hashAlone(chunk: Uint8Array): Promise<void> {
  const hash = sha256.create();
  for (let index = 0; index < CHUNKS; index++) hash.update(chunk);
  hash.digest();
}

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const started = performance.now();
  await work();
  return performance.now() - started;
}
