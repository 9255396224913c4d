/** What a picture or clip is by its own bytes, as far as the service must know before it passes it on to others. */

export interface PictureForm {
  kind: "png" | "gif" | "webp";
  width: number;
  height: number;
  isMoving: boolean;
}

/** Null for what isn't one of these pictures. */
export function pictureForm(bytes: Buffer): PictureForm | null {
  if (bytes.length < 30) return null;
  const head = bytes.toString("latin1", 0, 16);
  if (head.startsWith("\x89PNG\r\n\x1a\n")) {
    return {
      kind: "png",
      width: bytes.readUInt32BE(16),
      height: bytes.readUInt32BE(20),
      isMoving: bytes.includes("acTL"),
    };
  }
  if (/^GIF8[79]a/.test(head)) {
    const size = { width: bytes.readUInt16LE(6), height: bytes.readUInt16LE(8) };
    return { kind: "gif", ...size, isMoving: bytes.includes("NETSCAPE2.0") };
  }
  if (!head.startsWith("RIFF") || !head.startsWith("WEBPVP8", 8)) return null;
  return { kind: "webp", ...webpSize(bytes, head.charAt(15)), isMoving: bytes.includes("ANMF") };
}

/** Each of the three kinds of WebP has its size elsewhere. */
function webpSize(bytes: Buffer, kind: string): { width: number; height: number } {
  if (kind === "X") return { width: bytes.readUIntLE(24, 3) + 1, height: bytes.readUIntLE(27, 3) + 1 };
  if (kind === "L") {
    const bits = bytes.readUInt32LE(21);
    return { width: (bits & 0x3fff) + 1, height: ((bits >> 14) & 0x3fff) + 1 };
  }
  return { width: bytes.readUInt16LE(26) & 0x3fff, height: bytes.readUInt16LE(28) & 0x3fff };
}

export function isClip(bytes: Buffer): boolean {
  return bytes.toString("latin1", 4, 8) === "ftyp" || bytes.toString("hex", 0, 4) === "1a45dfa3";
}
