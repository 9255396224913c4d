import { expect, test, vi } from "vitest";
import type { Call } from "../http";
import { deriveKey } from "./hashing";

/** Those that are being hashed, by their passwords, with what ends them. */
const running = new Map<string, () => void>();

vi.mock("node:crypto", async (importOriginal) => ({
  ...(await importOriginal<typeof import("node:crypto")>()),
  scrypt: (password: string, ...others: unknown[]) => {
    const done = others.at(-1) as (error: null, key: Buffer) => void;
    running.set(password, () => {
      running.delete(password);
      done(null, Buffer.from(password));
    });
  },
}));

const hashFor = (isAbandoned: boolean, password: string) =>
  deriveKey({ isAbandoned } as Call, password, Buffer.alloc(16), 2);

test("two are hashed at once, and the others wait for their turn, however many there are", async () => {
  const ended: number[] = [];
  const numbers = Array.from({ length: 200 }, (_, number) => number);
  const hash = (number: number) => hashFor(false, `${number}`).then(() => ended.push(number));
  const all = Promise.all(numbers.map(hash));
  while (ended.length < numbers.length) {
    expect(running.size).toBe(Math.min(2, numbers.length - ended.length));
    const [end] = running.values();
    end?.();
    await new Promise(setImmediate);
  }
  await all;
  expect(ended).toEqual(numbers);
});

test("nobody waits for those who have hung up", async () => {
  const first = [hashFor(false, "one"), hashFor(false, "two")];
  const left = Array.from({ length: 300 }, (_, number) =>
    hashFor(true, `${number}`).catch(({ code }) => code),
  );
  const last = hashFor(false, "last");
  running.get("one")?.();
  await vi.waitFor(() => expect([...running.keys()]).toEqual(["two", "last"]));
  for (const end of running.values()) end();
  await Promise.all([...first, last]);
  expect(new Set(await Promise.all(left))).toEqual(new Set(["hung_up"]));
});
