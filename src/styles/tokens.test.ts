import { readFileSync } from "node:fs";
import { expect, test } from "vitest";

const tokens = readFileSync("src/styles/tokens.css", "utf8");

test("every sign that is an emoji by itself is drawn in colour", () => {
  const ranges = [...tokens.matchAll(/U\+([0-9A-F]+)(?:-([0-9A-F]+))?/g)].map(([, from = "", to = from]) => ({
    from: Number.parseInt(from, 16),
    to: Number.parseInt(to, 16),
  }));
  const signs = Array.from({ length: 0x1fb00 }, (_, code) => code).filter((code) =>
    /\p{Emoji_Presentation}/u.test(String.fromCodePoint(code)),
  );
  const colourless = signs.filter((code) => !ranges.some(({ from, to }) => from <= code && code <= to));
  expect(signs).toContain("☕".codePointAt(0));
  expect(colourless.map((code) => String.fromCodePoint(code))).toEqual([]);
});
