import { expect, test } from "vitest";
import { isAllowedGifUrl, safeHttpsUrl } from "./references";

test.each([
  ["https://a.example/page?x=1#top", true],
  ["HTTPS://a.example", true],
  [`https://a.example/${"x".repeat(2030)}`, true],
  [`https://a.example/${"x".repeat(2031)}`, false],
  ["http://a.example", false],
  ["https://ben@a.example", false],
  ["https://a.example/a b", false],
  ["https:settings", false],
  ["https://", false],
  ["javascript:alert(1)", false],
  [5, false],
])("%s may be opened: %s", (address, isSafe) => {
  expect(safeHttpsUrl(address)).toBe(isSafe ? address : undefined);
});

test.each([
  ["tenor", "https://media.tenor.com/a.gif", true],
  ["tenor", "https://MEDIA1.tenor.com/a.gif", true],
  ["giphy", "https://media4.giphy.com/a.gif", true],
  ["giphy", "https://media.tenor.com/a.gif", false],
  ["tenor", "https://media12.tenor.com/a.gif", false],
  ["tenor", "https://media.tenor.com.a.example/a.gif", false],
  ["tenor", "https://me:secret@media.tenor.com/a.gif", false],
  ["tenor", "http://media.tenor.com/a.gif", false],
] as const)("a GIF of %s at %s: %s", (provider, url, isAllowed) => {
  expect(isAllowedGifUrl({ provider, url })).toBe(isAllowed);
});
