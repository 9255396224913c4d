/** The recovery key: the account's identity seed as a text that people can write down and type in again. */
import { type Bytes, joinBytes } from "./bytes";

/** Without I, O, 0 and 1, which are easily taken for one another. A symbol's place is its value. */
const RECOVERY_KEY_ALPHABET = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789";
const SYMBOL_BITS = 5;
const SEED_BYTES = 32;
const CHECK_BYTES = 2;

export async function encodeRecoveryKey(seed: Bytes): Promise<string> {
  if (seed.length !== SEED_BYTES) throw new Error("an identity seed is 32 bytes");
  const data = joinBytes(seed, await checkOf(seed));
  const symbols = writeSymbols(data);
  data.fill(0);
  return symbols.replace(/.{4}(?=.)/g, "$&-");
}

/** Answers the seed, which the caller overwrites when done with it, or null when the text isn't a whole key. */
export async function decodeRecoveryKey(text: string): Promise<Bytes | null> {
  const data = readSymbols(text);
  if (!data) return null;
  const seed = data.slice(0, SEED_BYTES);
  const writtenCheck = data.slice(SEED_BYTES);
  data.fill(0);
  const check = await checkOf(seed);
  if (check.every((byte, index) => byte === writtenCheck[index])) return seed;
  seed.fill(0);
  return null;
}

async function checkOf(seed: Bytes): Promise<Uint8Array> {
  return new Uint8Array(await crypto.subtle.digest("SHA-256", seed), 0, CHECK_BYTES);
}

function writeSymbols(data: Bytes): string {
  let symbols = "";
  let pending = 0;
  let bits = 0;
  const write = (value: number) => {
    symbols += RECOVERY_KEY_ALPHABET.charAt(value);
  };
  for (const byte of data) {
    pending = (pending << 8) | byte;
    bits += 8;
    while (bits >= SYMBOL_BITS) {
      bits -= SYMBOL_BITS;
      write(pending >> bits);
      pending &= (1 << bits) - 1;
    }
  }
  if (bits > 0) write(pending << (SYMBOL_BITS - bits));
  return symbols;
}

/** Skips whatever is no symbol, such as dashes and line breaks, and what stands after the key. */
function readSymbols(text: string): Bytes | null {
  const data = new Uint8Array(SEED_BYTES + CHECK_BYTES);
  let length = 0;
  let pending = 0;
  let bits = 0;
  for (const character of text.toUpperCase()) {
    const value = RECOVERY_KEY_ALPHABET.indexOf(character);
    if (value < 0) continue;
    pending = (pending << SYMBOL_BITS) | value;
    bits += SYMBOL_BITS;
    if (bits < 8) continue;
    bits -= 8;
    data[length++] = pending >> bits;
    pending &= (1 << bits) - 1;
    if (length === data.length) return data;
  }
  data.fill(0);
  return null;
}
