/**
 * Hashes passwords, a few at a time. Each one holds for long one of the few threads by which the disk is written, too:
 * nobody's message waits because others sign in.
 */
import { type ScryptOptions, scrypt } from "node:crypto";
import { promisify } from "node:util";
import { type Call, checkWaits } from "../http";

const AT_ONCE = 2;

export const KEY_LENGTH = 32;

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);

let running = 0;
const waiting: (() => void)[] = [];

export async function deriveKey(call: Call, password: string, salt: Buffer, cost: number): Promise<Buffer> {
  if (running < AT_ONCE) running += 1;
  // Whoever is done hands their place on.
  else await new Promise<void>((begin) => waiting.push(begin));
  try {
    checkWaits(call);
    return await derive(password, salt, KEY_LENGTH, { N: cost, r: 8, p: 1, maxmem: 64 * 1024 * 1024 });
  } finally {
    const next = waiting.shift();
    if (next) next();
    else running -= 1;
  }
}
