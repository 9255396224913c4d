// @vitest-environment node
import { createCipheriv, createHash, randomBytes } from "node:crypto";
import { expect, test, vi } from "vitest";
import { AttachmentFormatError } from "../../../contract/crypto/aes-gcm";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { CipherCancelled, type CipherJob, decryptChunks, encryptChunks } from "./chunked-cipher";
import { importAttachmentKey } from "./chunked-format";
import { decryptChunkedStream } from "./chunked-stream";

// Vitest hoists this above the imports, so the modules under test already see the small limits.
// With HELD_MAX_BYTES at 5000, a few kilobytes are enough to reach the branch that hashes chunk by
// chunk.
vi.mock("../limits", () => ({ HELD_MAX_BYTES: 5000, DEFAULT_CHUNK_BYTES: 1024 }));

const CHUNK = 1024;
const RAW_KEY = new Uint8Array(randomBytes(32));
const NONCE = new Uint8Array(randomBytes(12));
const QUIET: CipherJob = { onProgress: () => {}, isCancelled: () => false };

const hashOf = (bytes: Uint8Array) => createHash("sha256").update(bytes).digest("base64");
const bytesOf = async (blob: Blob) => Buffer.from(await blob.arrayBuffer());

/** The format as every other client of the service reads and writes it. */
function sealedElsewhere(plain: Buffer): Buffer[] {
  // An empty file still gets one chunk: 0 bytes give a last index of 0, and 1025 bytes give 1.
  const last = Math.max(1, Math.ceil(plain.length / CHUNK)) - 1;
  return Array.from({ length: last + 1 }, (_, index) => {
    const nonce = Buffer.from(NONCE);
    // The index goes into the last four of the twelve nonce bytes. XOR yields a signed number in
    // JavaScript, and writeUInt32BE refuses negative ones, hence the shift by zero.
    nonce.writeUInt32BE((nonce.readUInt32BE(8) ^ index) >>> 0, 8);
    const place = Buffer.alloc(5);
    place.writeUInt32BE(index);
    // The fifth byte marks the last chunk. It is authenticated but not stored, so the reader has
    // to work out for itself which chunk is the last.
    place[4] = index === last ? 1 : 0;
    const cipher = createCipheriv("aes-256-gcm", RAW_KEY, nonce);
    cipher.setAAD(Buffer.concat([Buffer.from("vantro-chunk-v1"), place]));
    const chunk = plain.subarray(index * CHUNK, (index + 1) * CHUNK);
    // The 16-byte tag follows its chunk directly, so a full chunk takes 1040 bytes.
    return Buffer.concat([cipher.update(chunk), cipher.final(), cipher.getAuthTag()]);
  });
}

const keyFor = (usage: "encrypt" | "decrypt") => importAttachmentKey(RAW_KEY, NONCE, usage);

function refFor(size: number, sealed: Uint8Array): AttachmentRef {
  const [key, nonce] = [RAW_KEY, NONCE].map((bytes) => Buffer.from(bytes).toString("base64"));
  return {
    id: "a",
    name: "a",
    mime: "",
    size,
    key,
    nonce,
    sha256: hashOf(sealed),
    chunk: CHUNK,
  } as AttachmentRef;
}

async function openBlob(size: number, sealed: Buffer): Promise<Buffer> {
  // The hash is taken from the bytes as they are handed in, even when a test has altered them.
  // Altered files therefore pass the integrity check, and it is the size or a chunk's tag that
  // must give them away.
  const file = { size, chunk: CHUNK, sha256: hashOf(sealed), mime: "image/png" };
  const blob = new Blob([new Uint8Array(sealed)]);
  return bytesOf(await decryptChunks(blob, await keyFor("decrypt"), file, QUIET));
}

/** The bytes arrive in pieces that fit no chunk. */
async function openStream(size: number, sealed: Buffer): Promise<Buffer> {
  const arriving = async function* () {
    // Pieces of 700 bytes against sealed chunks of 1040: the first chunk needs one whole arrival
    // and 340 bytes of the next, so both joining and splitting are exercised.
    for (let at = 0; at < sealed.length; at += 700) yield new Uint8Array(sealed.subarray(at, at + 700));
  };
  const opened: Buffer[] = [];
  await decryptChunkedStream(
    arriving(),
    refFor(size, sealed),
    async (plain) => void opened.push(Buffer.from(plain)),
  );
  return Buffer.concat(opened);
}

// The last two are hashed while they are read.
test.each([0, 1, 1024, 1025, 4096, 5000, 20_000])(
  "a file of %i bytes is sealed as others do it, and opens",
  async (size) => {
    const plain = randomBytes(size);
    // Node's own cipher makes the reference, so a mistake that sealing and opening had in common
    // would still show up.
    const expected = Buffer.concat(sealedElsewhere(plain));
    const done: number[] = [];
    const job = { ...QUIET, onProgress: (bytes: number) => done.push(bytes) };
    const { blob, sha256 } = await encryptChunks(
      new Blob([new Uint8Array(plain)]),
      await keyFor("encrypt"),
      CHUNK,
      job,
    );
    expect(await bytesOf(blob)).toEqual(expected);
    // Progress counts ciphertext and must end at its full length: 20,000 bytes make 20 chunks and
    // 20,320 bytes.
    expect([sha256, done.at(-1)]).toEqual([hashOf(expected), expected.length]);
    expect(await openBlob(size, expected)).toEqual(plain);
    expect(await openStream(size, expected)).toEqual(plain);
  },
);

// The file has three chunks, 3120 bytes sealed. Without its end it has 2080, which is too short
// for 3072 announced bytes but exactly right for 2048. In that case only the mark helps: the
// second chunk was sealed as not the last and is opened as the last.
test.each<[string, number, (chunks: Buffer[]) => Buffer[], string]>([
  [
    "swapped chunks",
    3072,
    ([one, two, ...rest]) => [two, one, ...rest] as Buffer[],
    "attachment decryption failed",
  ],
  ["a missing end", 3072, (chunks) => chunks.slice(0, -1), "attachment truncated"],
  [
    "a missing end that nobody announced",
    2048,
    (chunks) => chunks.slice(0, -1),
    "attachment decryption failed",
  ],
  [
    "more than was announced",
    3072,
    (chunks) => [...chunks, Buffer.alloc(2000)],
    "attachment longer than announced",
  ],
])("%s in a large or a small file are noticed", async (_, announced, change, message) => {
  const sealed = Buffer.concat(change(sealedElsewhere(randomBytes(3072))));
  const refusal = new AttachmentFormatError(message);
  await expect(openBlob(announced, sealed)).rejects.toThrow(refusal);
  await expect(openStream(announced, sealed)).rejects.toThrow(refusal);
});

// Sealed, these are 3048 and 9144 bytes, on either side of the limit of 5000. The small file is
// refused before a chunk is opened; in the large one every chunk opens, and the hash is compared
// at the end.
test.each([3000, 9000])("of %i bytes none may differ from those that were sent", async (size) => {
  const sealed = Buffer.concat(sealedElsewhere(randomBytes(size)));
  const file = { size, chunk: CHUNK, sha256: hashOf(Buffer.from("other")), mime: "" };
  const opening = decryptChunks(new Blob([new Uint8Array(sealed)]), await keyFor("decrypt"), file, QUIET);
  await expect(opening).rejects.toThrow(new AttachmentFormatError("attachment integrity check failed"));
});

test("a cancelled job ends before its next chunk", async () => {
  const done: number[] = [];
  // Four chunks are started before the first result comes out, and a fifth before the second. The
  // check ahead of the sixth then throws, so exactly two reports are made although more chunks
  // were begun.
  const job = { onProgress: (bytes: number) => done.push(bytes), isCancelled: () => done.length === 2 };
  const file = new Blob([new Uint8Array(50_000)]);
  await expect(encryptChunks(file, await keyFor("encrypt"), CHUNK, job)).rejects.toThrow(CipherCancelled);
  expect(done).toHaveLength(2);
});
