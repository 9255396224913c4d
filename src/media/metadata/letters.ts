/** The names in files, a byte a letter. */

export const lettersAt = (bytes: Uint8Array, at: number, count: number): string =>
  String.fromCharCode(...bytes.subarray(at, at + count));

export const startsWith = (bytes: Uint8Array, text: string, at = 0): boolean =>
  lettersAt(bytes, at, text.length) === text;

export const bytesOf = (text: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(text, (letter) => letter.charCodeAt(0));
