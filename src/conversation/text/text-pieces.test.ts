import { expect, test } from "vitest";
import { textPieces } from "./text-pieces";

const members = new Set(["anna", "bo.b", "cleo:other.example"]);

/** Addresses in angle brackets, mentions in square ones. */
function marked(text: string): string {
  return textPieces(text, members, ["Head", "Head gardeners", "Bäcker"])
    .map(({ kind, text: piece }) => {
      if (kind === "words") return piece;
      if (kind === "role") return `{${piece}}`;
      return kind === "address" ? `<${piece}>` : `[${piece}]`;
    })
    .join("");
}

test.each([
  [
    "See https://a.example/b?c=d, or (http://e.example).",
    "See <https://a.example/b?c=d>, or (<http://e.example>).",
  ],
  ["https://a.example/@anna", "<https://a.example/@anna>"],
  ["seehttps://a.example/b HTTPS://A.example", "see<https://a.example/b> <HTTPS://A.example>"],
  ["http:// https://.", "http:// https://."],
  ["@Anna and @everyone, not @dora.", "[@Anna] and [@everyone], not @dora."],
  ["Ask @anna. Or @bo.b... or @cleo:other.example!", "Ask [@anna]. Or [@bo.b]... or [@cleo:other.example]!"],
  ["mail@anna x@@anna", "mail@anna x@@anna"],
  [
    "@Head gardeners, @anna and @Bäcker: https://a.example/@Head or @Head?",
    "{@Head gardeners}, [@anna] and {@Bäcker}: <https://a.example/@Head> or {@Head}?",
  ],
  ["x@Head @Header @head", "x@Head @Header @head"],
  ["@anna:https://a.example", "[@anna]:<https://a.example>"],
  // Shown as "https://evil.example/google.com" if the letter that turns the rest round belonged to it.
  ["https://evil.example/\u202Emoc.elgoog", "<https://evil.example/>\u202Emoc.elgoog"],
])("%j", (text, expected) => {
  expect(marked(text)).toBe(expected);
});

test("each piece knows its place", () => {
  const text = "a @anna b https://a.example c @anna";
  for (const { at, text: piece } of textPieces(text, members)) expect(text.startsWith(piece, at)).toBe(true);
});
