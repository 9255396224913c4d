/*
 * Moves a clock of its own to check that old attempts are both ignored and removed.
 */
import { expect, test } from "vitest";
import { Limits } from "./limits";

const LIMIT = { times: 2, withinMs: 5 * 60_000 };

test("attempts are forgotten once they don't count any more, also those that nobody repeats", () => {
  let now = 0;
  const limits = new Limits(() => now);
  for (let count = 0; count < 100; count++) limits.attempt(`stranger ${count}`, LIMIT);
  now = LIMIT.withinMs / 2;
  limits.attempt("ada", LIMIT);
  limits.attempt("ada", LIMIT);
  now = LIMIT.withinMs;
  expect(() => limits.attempt("ada", LIMIT)).toThrow("Too many attempts");
  // The strangers' attempts are over at exactly 300,000 ms, ada's only at 450,000.
  expect(limits).toHaveProperty("attempts.size", 1);
});
