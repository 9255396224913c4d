import { expect, test } from "vitest";
import { parseDiscoverTags } from "./listing-settings";

test.each([
  ["", { tags: [] }],
  [" Gaming,pixel   art, gaming ,,日本語", { tags: ["gaming", "pixel art", "日本語"] }],
  ["a,b,c,d,e,f", { problem: "Up to 5 tags." }],
  ["x".repeat(40), { problem: `"${"x".repeat(30)}" is too long: keep each tag to 24 characters.` }],
  ["ok, c++", { problem: '"c++": tags use letters, digits, spaces and hyphens.' }],
  ["-a", { problem: '"-a": tags use letters, digits, spaces and hyphens.' }],
])("the tags in %j", (text, parsed) => {
  expect(parseDiscoverTags(text)).toEqual(parsed);
});
