/** Bytes as texts and back: the encodings in which keys, signatures and sealed data travel. */

/** Bytes of their own buffer, as Web Crypto takes them. */
export type Bytes = Uint8Array<ArrayBuffer>;

// `String.fromCharCode` takes its characters as arguments, and their number is limited.
const CHARACTERS_AT_ONCE = 0x2000;

/** Standard base64 with padding. */
export function toBase64(bytes: Uint8Array): string {
  let characters = "";
  for (let start = 0; start < bytes.length; start += CHARACTERS_AT_ONCE) {
    // Spread, every byte would pass through an object of its own.
    characters += Reflect.apply(String.fromCharCode, null, bytes.subarray(start, start + CHARACTERS_AT_ONCE));
  }
  return btoa(characters);
}

/** Throws when the text is no base64. */
export function fromBase64(text: string): Bytes {
  const characters = atob(text);
  const bytes = new Uint8Array(characters.length);
  for (let index = 0; index < characters.length; index++) bytes[index] = characters.charCodeAt(index);
  return bytes;
}

/** Base64 for addresses and JSON Web Keys, without padding. */
export function toBase64Url(bytes: Uint8Array): string {
  return toBase64(bytes).replaceAll("+", "-").replaceAll("/", "_").replace(/=+$/, "");
}

/** Reads both base64 alphabets, with or without padding; throws when the text is neither. */
export function fromBase64Url(text: string): Bytes {
  return fromBase64(text.replaceAll("-", "+").replaceAll("_", "/"));
}

export function utf8(text: string): Bytes {
  return new TextEncoder().encode(text);
}

/** Throws when the bytes are no UTF-8. */
export function readUtf8(bytes: Uint8Array): string {
  return new TextDecoder("utf-8", { fatal: true }).decode(bytes);
}

export function joinBytes(...parts: Uint8Array[]): Bytes {
  const joined = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let offset = 0;
  for (const part of parts) {
    joined.set(part, offset);
    offset += part.length;
  }
  return joined;
}

export function toHex(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
}
