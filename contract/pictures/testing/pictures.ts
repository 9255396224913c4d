/** Pictures of a few bytes that say how large they are, as those do that are meant to fill the memory. */

const sixteen = (number: number) => [number & 255, number >> 8];
const bytesOf = (text: string) => Array.from(text, (letter) => letter.charCodeAt(0));

export function tinyJpeg(width: number, height = width): Uint8Array<ArrayBuffer> {
  const size = [height >> 8, height & 255, width >> 8, width & 255];
  return Uint8Array.of(0xff, 0xd8, 0xff, 0xc0, 0, 11, 8, ...size, 1, 1, 0x11, 0, 0xff, 0xd9);
}

/** Each frame changes one point of it. */
export function tinyGif(width: number, height = width, frames = 1): Uint8Array<ArrayBuffer> {
  const head = [
    ...bytesOf("GIF89a"),
    ...sixteen(width),
    ...sixteen(height),
    0x80,
    0,
    0,
    0,
    0,
    0,
    255,
    255,
    255,
  ];
  const frame = [0x2c, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 2, 0x44, 1, 0];
  return Uint8Array.from([...head, ...Array.from({ length: frames }, () => frame).flat(), 0x3b]);
}

export function tinyPng(width: number, height = width): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(45);
  bytes.set([...bytesOf("\x89PNG\r\n\x1a\n"), 0, 0, 0, 13, ...bytesOf("IHDR")]);
  const view = new DataView(bytes.buffer);
  view.setUint32(16, width);
  view.setUint32(20, height);
  bytes.set([8, 6], 24);
  bytes.set(bytesOf("IEND"), 37);
  return bytes;
}
