/** What a picture is by its own bytes, and whether it moves. Null for every kind that never does. */
import { lettersAt, startsWith } from "../../../contract/pictures/letters";

/**
 * The mime is read from the signature, so it can differ from the type that the file claims.
 */
interface ImageType {
  mime: "image/gif" | "image/webp" | "image/png";
  animated: boolean;
}

export function sniffImageType(bytes: Uint8Array): ImageType | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  // Every GIF counts as animated, even one with a single frame.
  if (/^GIF8[79]a$/.test(lettersAt(bytes, 0, 6))) return { mime: "image/gif", animated: true };
  if (startsWith(bytes, "RIFF") && startsWith(bytes, "WEBP", 8)) {
    return { mime: "image/webp", animated: hasMovingChunk(12) };
  }
  if (bytes[0] === 137 && startsWith(bytes, "PNG", 1)) return { mime: "image/png", animated: hasActl(8) };
  return null;

  // Walks the RIFF chunks, which start at 12, after "RIFF", the total size and "WEBP". The loop
  // condition keeps both header reads inside the bytes.
  function hasMovingChunk(start: number): boolean {
    for (let at = start; at + 8 <= bytes.length; ) {
      const name = lettersAt(bytes, at, 4);
      const size = view.getUint32(at + 4, true);
      const flags = name === "VP8X" ? (bytes[at + 8] ?? 0) : 0;
      if (name === "ANIM" || name === "ANMF" || (flags & 2) !== 0) return true;
      // Chunks are padded to an even length: one of size 5 takes 8 + 5 + 1 = 14 bytes.
      at += 8 + size + (size % 2);
    }
    return false;
  }

  function hasActl(start: number): boolean {
    // PNG lengths are big-endian and leave out length, name and checksum, 12 bytes together: a
    // first chunk of 13 bytes moves from 8 to 33.
    for (let at = start; at + 8 <= bytes.length; at += 12 + view.getUint32(at)) {
      if (startsWith(bytes, "acTL", at + 4)) return true;
    }
    return false;
  }
}
