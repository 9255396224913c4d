/** Pictures that the service draws itself. */
import { crc32, deflateSync } from "node:zlib";

/** Red, green, blue and how much of the ground they hide, from 0 to 255. */
export type Pixel = readonly [number, number, number, number];

export function drawPng(side: number, pixelAt: (x: number, y: number) => Pixel): Buffer {
  // A row begins with how it is packed.
  const rowLength = 1 + side * 4;
  const rows = Buffer.alloc(side * rowLength);
  for (let y = 0; y < side; y++) {
    let place = y * rowLength + 1;
    for (let x = 0; x < side; x++) for (const part of pixelAt(x, y)) rows[place++] = part;
  }
  const header = Buffer.alloc(13);
  header.writeUInt32BE(side, 0);
  header.writeUInt32BE(side, 4);
  // Eight bits for each of a pixel's four parts.
  header.set([8, 6], 8);
  return Buffer.concat([
    Buffer.from("\x89PNG\r\n\x1a\n", "latin1"),
    chunk("IHDR", header),
    chunk("IDAT", deflateSync(rows)),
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
