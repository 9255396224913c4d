/** What a picture is by its own bytes, and whether it moves. Null for every kind that never does. */

interface ImageType {
  mime: "image/gif" | "image/webp" | "image/png";
  animated: boolean;
}

export function sniffImageType(bytes: Uint8Array): ImageType | null {
  // The offset matters: the bytes may be a window into a larger buffer, and the view must begin
  // where they do.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const letters = (start: number, length: number) =>
    String.fromCharCode(...bytes.subarray(start, start + length));
  // Every GIF counts as animated, without its frames being counted.
  if (/^GIF8[79]a$/.test(letters(0, 6))) return { mime: "image/gif", animated: true };
  if (letters(0, 4) === "RIFF" && letters(8, 4) === "WEBP") {
    return { mime: "image/webp", animated: hasMovingChunk(12) };
  }
  if (bytes[0] === 137 && letters(1, 3) === "PNG") return { mime: "image/png", animated: hasActl(8) };
  return null;

  function hasMovingChunk(start: number): boolean {
    for (let at = start; at + 8 <= bytes.length; ) {
      const name = letters(at, 4);
      const size = view.getUint32(at + 4, true);
      const flags = name === "VP8X" ? (bytes[at + 8] ?? 0) : 0;
      if (name === "ANIM" || name === "ANMF" || (flags & 2) !== 0) return true;
      // A chunk has 8 bytes of header and is padded to an even length: size 5 advances by 8 + 5 +
      // 1 = 14.
      at += 8 + size + (size % 2);
    }
    return false;
  }

  function hasActl(start: number): boolean {
    // PNG lengths are big-endian and cover the data alone; length, name and checksum add 12.
    for (let at = start; at + 8 <= bytes.length; at += 12 + view.getUint32(at)) {
      if (letters(at + 4, 4) === "acTL") return true;
    }
    return false;
  }
}
