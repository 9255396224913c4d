/** The picture on which people draw a decoration: a faint ring where the face will be, and nothing else. */
import { crc32, deflateSync } from "node:zlib";

const SIDE = 512;
/** The face is the middle circle, as large as an avatar beside its decoration. */
const RADIUS = SIDE / 2.4;
const RING = [124, 132, 140] as const;

let template: Buffer | undefined;

export function decorationTemplate(): Buffer {
  template ??= png(SIDE, (x, y) => {
    const distance = Math.abs(Math.hypot(x - SIDE / 2, y - SIDE / 2) - RADIUS);
    return Math.max(0, 1 - distance / 2);
  });
  return template;
}

/** A see-through picture in the ring's colour, as strong as `coverage` says. */
function png(side: number, coverage: (x: number, y: number) => number): Buffer {
  const rows = Array.from({ length: side }, (_, y) => {
    const pixels = Array.from({ length: side }, (_, x) => [...RING, Math.round(coverage(x, y) * 255)]);
    return [0, ...pixels.flat()];
  });
  const header = Buffer.alloc(13);
  header.writeUInt32BE(side, 0);
  header.writeUInt32BE(side, 4);
  // Eight bits for each of red, green, blue and opacity.
  header.set([8, 6], 8);
  return Buffer.concat([
    Buffer.from("\x89PNG\r\n\x1a\n", "latin1"),
    chunk("IHDR", header),
    chunk("IDAT", deflateSync(Buffer.from(rows.flat()))),
    chunk("IEND", Buffer.alloc(0)),
  ]);
}

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, "latin1"), data]);
  const length = Buffer.alloc(4);
  length.writeUInt32BE(data.length);
  const check = Buffer.alloc(4);
  check.writeUInt32BE(crc32(body));
  return Buffer.concat([length, body, check]);
}
