/** The names in files, a byte a letter. */

export const lettersAt = (bytes: Uint8Array, at: number, count: number): string =>
  String.fromCharCode(...bytes.subarray(at, at + count));

export const startsWith = (bytes: Uint8Array, text: string, at = 0): boolean =>
  lettersAt(bytes, at, text.length) === text;
