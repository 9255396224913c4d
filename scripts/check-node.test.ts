/*
 * Runs `isWanted` on the range in the real package.json, so a change of `engines.node` there can
 * call for other answers here.
 */
import { expect, test } from "vitest";
import { engines } from "../package.json";
import { isWanted } from "./check-node.cjs";

test.each([
  ["12.22.9", false],
  ["18.20.8", false],
  ["20.18.3", false],
  ["20.19.0", true],
  ["21.7.3", false],
  ["22.11.0", false],
  ["22.12.0", true],
  ["23.11.1", false],
  ["24.0.0", true],
  ["25.1.0", true],
])("Node.js %s may run Vantro: %s", (version, isFit) => {
  expect(isWanted(version, engines.node)).toBe(isFit);
});
