// @vitest-environment node
import { hkdfSync } from "node:crypto";
import { expect, test, vi } from "vitest";
import { CALL_VERIFICATION_LABEL } from "../../../contract/crypto/labels";
import { CallKeyStore, KeyRequestPacer, makeCallKey } from "./call-keys";
import { deriveCallVerification } from "./call-verification";

const makeKey = (callId: string, key = makeCallKey()) => ({
  callId,
  conversationId: "c",
  fromUserId: "anna",
  key,
});

test("a call keeps its first key, and only so many calls are remembered", () => {
  const keys = new CallKeyStore();
  const first = makeKey("0");
  // The last one is proper base64 but decodes to 5 bytes instead of 32. A refused key takes no
  // place, so the real one is still accepted afterwards.
  expect(["", "no key", btoa("short")].map((key) => keys.accept(makeKey("0", key)))).toEqual(
    Array(3).fill("malformed"),
  );
  // The second key is freshly made and differs: the call's id alone decides what is a duplicate.
  expect([keys.accept(first), keys.accept(makeKey("0"))]).toEqual(["accepted", "duplicate"]);
  expect(keys.get("0")).toEqual(first);
  // With "0" that makes 65 calls, one more than are remembered, so the oldest goes and "1" stays.
  for (let call = 1; call <= 64; call++) keys.accept(makeKey(String(call)));
  expect([keys.get("0"), keys.get("1")?.callId]).toEqual([null, "1"]);
});

test("a missing key is asked for after a moment and then at times, and answered as seldom", () => {
  vi.useFakeTimers();
  const pacer = new KeyRequestPacer();
  const asked: number[] = [];
  const answered: number[] = [];
  for (let time = 0; time <= 10_000; time += 50) {
    if (pacer.shouldRequest("call")) asked.push(time);
    if (pacer.shouldAnswer("call")) answered.push(time);
    vi.advanceTimersByTime(50);
  }
  vi.useRealTimers();
  // The first miss at 0 waits 1500 ms, the repeat another 5000, and the next would fall at 11,500,
  // after the loop. Answers have no such grace and start at 0.
  expect([asked, answered]).toEqual([
    [1500, 6500],
    [0, 5000, 10_000],
  ]);
});

test("everybody works out the same code from the key's text", async () => {
  const key = btoa("k".repeat(32));
  // Other devices show these: never mend them to fit the code.
  expect(await deriveCallVerification(key, "call_1")).toEqual({
    emoji: ["🍁", "🦉", "🚜", "🧤"],
    digits: "297 639",
  });
  const bytes = Buffer.from(hkdfSync("sha256", key, CALL_VERIFICATION_LABEL, "call_1", 8));
  // Twenty bits reach 1,048,575, so the remainder is needed to stay within six digits.
  const number = Number((bytes.readBigUInt64BE() >> 4n) & 0xfffffn) % 1_000_000;
  const { digits } = await deriveCallVerification(key, "call_1");
  expect(Number(digits.replace(" ", ""))).toBe(number);
});
