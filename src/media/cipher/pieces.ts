/**
 * Cuts what arrives into pieces of exactly this many bytes; only the last may be shorter. Every piece lies in the same
 * buffer: whoever wants to keep one past the next copies it.
 */
import type { Bytes } from "../../../contract/crypto/bytes";

export async function* piecesOf(
  arriving: AsyncIterable<Uint8Array>,
  pieceBytes: number,
): AsyncGenerator<Bytes> {
  const piece = new Uint8Array(pieceBytes);
  let filled = 0;
  for await (let rest of arriving) {
    while (rest.length > 0) {
      const taken = rest.subarray(0, pieceBytes - filled);
      piece.set(taken, filled);
      filled += taken.length;
      rest = rest.subarray(taken.length);
      if (filled < pieceBytes) break;
      yield piece;
      filled = 0;
    }
  }
  if (filled > 0) yield piece.subarray(0, filled);
}

/** A file is read right into the buffer, where the browser can do that: it takes a fraction of the time. */
export async function* piecesOfFile(file: Blob, pieceBytes: number): AsyncGenerator<Bytes> {
  const stream = file.stream();
  const reader = directReader(stream);
  if (!reader) {
    yield* piecesOf(stream, pieceBytes);
    return;
  }
  try {
    let buffer = new ArrayBuffer(pieceBytes);
    for (let isEnd = false; !isEnd; ) {
      let filled = 0;
      while (filled < pieceBytes && !isEnd) {
        const { value, done } = await reader.read(new Uint8Array(buffer, filled), {
          min: pieceBytes - filled,
        });
        isEnd = done;
        filled += value?.length ?? 0;
        buffer = value?.buffer ?? buffer;
      }
      if (filled > 0) yield new Uint8Array(buffer, 0, filled);
    }
  } finally {
    await reader.cancel().catch(() => {});
  }
}

function directReader(stream: ReadableStream<Uint8Array>): ReadableStreamBYOBReader | null {
  try {
    return stream.getReader({ mode: "byob" });
  } catch {
    return null;
  }
}
