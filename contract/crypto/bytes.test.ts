// @vitest-environment node
import { expect, test } from "vitest";
import { fromBase64, fromBase64Url, readUtf8, toBase64, toBase64Url } from "./bytes";

test("bytes survive both encodings, however many there are", () => {
  // Lengths 0 to 3 meet every case of padding; 40,000 exceeds the 8,192 bytes converted at once,
  // so five pieces must join correctly.
  for (const length of [0, 1, 2, 3, 40_000]) {
    const bytes = Uint8Array.from({ length }, (_, index) => (index * 7) % 256);
    expect(fromBase64(toBase64(bytes))).toEqual(bytes);
    expect(fromBase64Url(toBase64Url(bytes))).toEqual(bytes);
  }
});

test("the two alphabets differ as the standards say", () => {
  // Chosen to produce both characters that differ, and padding that only the first form keeps.
  const bytes = Uint8Array.of(0xfb, 0xff, 0xfe, 0xff);
  expect(toBase64(bytes)).toBe("+//+/w==");
  expect(toBase64Url(bytes)).toBe("-__-_w");
});

test("what is no base64 or no UTF-8 is refused", () => {
  expect(() => fromBase64("a*b=")).toThrow();
  expect(() => fromBase64("-__-_w")).toThrow();
  // The byte 0xff never occurs in UTF-8.
  expect(() => readUtf8(Uint8Array.of(0x61, 0xff))).toThrow();
});
