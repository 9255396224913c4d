/** What VP8 writes before each piece of a picture. The pages encrypt only what comes behind it. */
export interface PicturePiece {
  /** The picture stands for itself. Told with its first piece. */
  isWhole: boolean;
  /** Without the picture's numbers: each size has its own, and after a change they would freeze the receivers' picture. */
  body: Buffer;
}

export function readPiece(payload: Buffer): PicturePiece {
  const [first = 0, second = 0] = payload;
  const members = first & 0x80 ? second : 0;
  let place = first & 0x80 ? 2 : 1;
  if (members & 0x80) place += (payload[place] ?? 0) & 0x80 ? 2 : 1;
  if (members & 0x40) place += 1;
  if (members & 0x30) place += 1;
  const begins = (first & 0x17) === 0x10;
  return {
    isWhole: begins && ((payload[place] ?? 1) & 1) === 0,
    body: Buffer.concat([Buffer.of(first & 0x7f), payload.subarray(place)]),
  };
}
