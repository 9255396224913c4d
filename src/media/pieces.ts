/**
 * Cuts what arrives into pieces of exactly this many bytes; only the last may be shorter. Every piece lies in the same
 * buffer: whoever wants to keep one past the next copies it.
 */
import type { Bytes } from "../crypto/bytes";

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
