// @vitest-environment node
import { expect, test, vi } from "vitest";
import { AttachmentFormatError } from "../../../contract/crypto/aes-gcm";
import { CipherCancelled } from "./chunked-cipher";
import { importAttachmentKey } from "./chunked-format";
import type { CipherReply, CipherRequest } from "./cipher-messages";
import { answerCipherRequests } from "./cipher-worker-jobs";

const RAW_KEY = new Uint8Array(32).fill(7);
const NONCE = new Uint8Array(12);
const CHUNK = 1024;
const FILE = new Blob([new Uint8Array(9000).fill(1)]);

/** Does the worker's work in this thread; messages are copied and come later, as between threads. */
class TestWorker {
  /**
   * Lets a test count the workers that a page has started and make one of them fail.
   */
  static started: TestWorker[] = [];
  /**
   * The client puts its own handlers in place of these right after construction. The reply
   * callback looks up onmessage when it fires, so it finds the client's.
   */
  onmessage: (event: { data: CipherReply }) => void = () => {};
  onerror = () => {};
  terminate = vi.fn();
  /**
   * This function comes from the test's own imports, not from the freshly loaded page modules. Its
   * error classes are therefore different ones, as in a real worker, and only what the message
   * says can cross over.
   */
  readonly answer = answerCipherRequests((reply) => {
    const data = structuredClone(reply);
    setImmediate(() => this.onmessage({ data }));
  });

  constructor() {
    TestWorker.started.push(this);
  }

  postMessage(request: CipherRequest): void {
    setImmediate(() => this.answer(structuredClone(request)));
  }
}

/** A page of its own, with or without workers. */
async function openPage(worker?: typeof TestWorker) {
  // The client keeps its worker, its job counter and its pending jobs at module level. Without the
  // reset, a second page would go on with the first one's worker, or with its finding that there
  // is none.
  vi.resetModules();
  // When this is undefined, constructing a worker throws, and the client falls back to doing the
  // work itself.
  vi.stubGlobal("Worker", worker);
  TestWorker.started = [];
  return import("./cipher-client");
}

const bytesOf = async (blob: Blob) => new Uint8Array(await blob.arrayBuffer());
const keyFor = (usage: "encrypt" | "decrypt") => importAttachmentKey(RAW_KEY, NONCE, usage);

test("the worker gives the same bytes as the page", async () => {
  const key = await keyFor("encrypt");
  const here = await (await openPage()).encryptChunkedViaWorker(FILE, key, CHUNK);
  const page = await openPage(TestWorker);
  const done: number[] = [];
  const there = await page.encryptChunkedViaWorker(FILE, key, CHUNK, {
    onProgress: (bytes) => done.push(bytes),
  });
  expect(await bytesOf(there.blob)).toEqual(await bytesOf(here.blob));
  // Only the first report is certain to arrive, because later ones within 100 ms are dropped. It
  // covers one sealed chunk, 1040 bytes.
  expect([there.sha256, done[0]]).toEqual([here.sha256, CHUNK + 16]);

  const file = { size: FILE.size, chunk: CHUNK, sha256: there.sha256, mime: "image/png" };
  const opened = await page.decryptChunkedViaWorker(there.blob, await keyFor("decrypt"), file);
  expect([opened.type, await bytesOf(opened)]).toEqual(["image/png", await bytesOf(FILE)]);
  // Sealing and opening went through the same worker.
  expect(TestWorker.started).toHaveLength(1);
});

test("its failures keep their kind, a cancelled job ends, and a worker that dies is replaced", async () => {
  const page = await openPage(TestWorker);
  const file = { size: FILE.size, chunk: CHUNK, sha256: "", mime: "" };
  // 50 bytes are compared with the 9144 that the announced size calls for, and this happens before
  // the hash is looked at.
  const short = page.decryptChunkedViaWorker(FILE.slice(0, 50), await keyFor("decrypt"), file);
  // The class that this page's modules know: they were loaded anew.
  await expect(short).rejects.toMatchObject({
    name: AttachmentFormatError.name,
    message: "attachment truncated",
  });

  const key = await keyFor("encrypt");
  const cancelling = new AbortController();
  const { signal } = cancelling;
  // This makes 489 chunks, so plenty of work is left when the first report triggers the abort.
  const large = new Blob([new Uint8Array(500_000)]);
  const job = page.encryptChunkedViaWorker(large, key, CHUNK, {
    signal,
    onProgress: () => cancelling.abort(),
  });
  await expect(job).rejects.toMatchObject({ name: CipherCancelled.name });

  const lost = page.encryptChunkedViaWorker(FILE, key, CHUNK);
  // The job is already registered here, since runCipherJob reaches its post without awaiting
  // anything. The mocked terminate doesn't stop the old worker; its late replies find no pending
  // job and are ignored.
  TestWorker.started[0]?.onerror();
  await expect(lost).rejects.toThrow("The encryption worker stopped. Try again.");
  // The new worker seals the whole file: nine chunks, each with a tag of 16 bytes.
  expect((await page.encryptChunkedViaWorker(FILE, key, CHUNK)).blob.size).toBe(9000 + 9 * 16);
  expect(TestWorker.started).toHaveLength(2);
});
