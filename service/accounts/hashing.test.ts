import { expect, test, vi } from "vitest";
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

const ended: string[] = [];
const hash = (password: string, owner: string | null = null) =>
  deriveKey(password, Buffer.alloc(16), 2, owner).then(() => ended.push(password));
const endFirst = async () => {
  const [end] = running.values();
  end?.();
  await new Promise(setImmediate);
};

test("two are hashed at once, some wait and the others are refused, but none whose owner is known", async () => {
  const strangers = await Promise.all(
    Array.from({ length: 60 }, async (_, number) => {
      const hashed = hash(`stranger ${number}`);
      return { refusal: await Promise.race([hashed.catch(({ code }) => code), new Promise(setImmediate)]) };
    }),
  );
  expect(running.size).toBe(2);
  expect(strangers.filter(({ refusal }) => refusal === "busy")).toHaveLength(10);

  const owners = ["one", "another"].map((owner) => hash(owner, owner));
  // Who asks again and again has one place before the others, and the next ones among them.
  await expect(hash("one once more", "one")).rejects.toMatchObject({ status: 503 });
  while (running.size > 0) {
    expect(running.size).toBeLessThanOrEqual(2);
    await endFirst();
  }
  await Promise.all(owners);
  expect(ended.slice(0, 6)).toEqual([
    "stranger 0",
    "stranger 1",
    "one",
    "stranger 2",
    "another",
    "stranger 3",
  ]);
  expect(ended).toHaveLength(52);
});
