/** Pictures that the service draws itself. */
import { crc32, deflateSync } from "node:zlib";

/** Red, green, blue and how much of the ground they hide, from 0 to 255. */
export type Pixel = readonly [number, number, number, number];

export function drawPng(side: number, pixelAt: (x: number, y: number) => Pixel): Buffer {
  const rows = Array.from({ length: side }, (_, y) => {
    return [0, ...Array.from({ length: side }, (_, x) => pixelAt(x, y)).flat()];
  });
  const header = Buffer.alloc(13);
  header.writeUInt32BE(side, 0);
  header.writeUInt32BE(side, 4);
  // Eight bits for each of a pixel's four parts.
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
