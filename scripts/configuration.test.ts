/*
 * Checks how the build's words become a distribution and a channel, and which words are refused.
 */
import { expect, test } from "vitest";
import { readDistribution } from "./configuration.mjs";

test.each([
  [[], { distribution: "development", channel: "stable" }],
  [["--channel", "beta"], { distribution: "development", channel: "beta" }],
])("a build for %j", (words, build) => {
  expect(readDistribution(words)).toEqual(build);
});

// The first two rows also rest on contract/deployment.json: with its network filled in for
// releases, they would no longer throw.
test.each([
  [["--distribution", "direct"], /^A direct build needs "publisherName"/],
  [["--distribution", "private-direct"], /^A private-direct build needs the keys/],
  [["--distribution", "constructor"], /^Usage: /],
  [["--channel", "nightly"], /^Usage: /],
  [["--distributon", "direct"], /^Usage: /],
])("no package that could never update itself comes from %j", (words, problem) => {
  expect(() => readDistribution(words)).toThrow(problem);
});
