/**
 * Hashes passwords, a few at a time. Each one holds for long one of the few threads by which the disk is written, too:
 * nobody's message waits because others sign in.
 */
import { type ScryptOptions, scrypt } from "node:crypto";
import { promisify } from "node:util";
import { ApiFailure } from "../failure";

const AT_ONCE = 2;
/** About two seconds of them. */
const MOST_WAITING = 48;

export const KEY_LENGTH = 32;

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);

let running = 0;
/** One of each account whose owner is known: strangers can't keep these waiting, however many they are. */
const owners = new Map<string, () => void>();
const others: (() => void)[] = [];
let wasOwner = false;

/** The owner is the account of whoever has shown already that it is theirs. */
export async function deriveKey(
  password: string,
  salt: Buffer,
  cost: number,
  owner: string | null,
): Promise<Buffer> {
  await place(owner);
  try {
    return await derive(password, salt, KEY_LENGTH, { N: cost, r: 8, p: 1, maxmem: 64 * 1024 * 1024 });
  } finally {
    running -= 1;
    beginNext();
  }
}

function place(owner: string | null): Promise<void> {
  return new Promise((begin, refuse) => {
    if (owner !== null && !owners.has(owner)) owners.set(owner, begin);
    else if (others.length < MOST_WAITING) others.push(begin);
    else
      refuse(new ApiFailure(503, "busy", "Many people are signing in. Try again in a moment.", undefined, 2));
    beginNext();
  });
}

/** By turns, because owners can ask without end as well. */
function beginNext(): void {
  if (running === AT_ONCE) return;
  const [first] = owners;
  const isOwner = first !== undefined && !(wasOwner && others.length > 0);
  const begin = isOwner ? first[1] : others.shift();
  if (!begin) return;
  if (isOwner) owners.delete(first[0]);
  wasOwner = isOwner;
  running += 1;
  begin();
}
