import { expect, test } from "vitest";
import { steadyTime } from "./steady-time";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

function start(clockAhead: number) {
  let passed = 0;
  let ahead = clockAhead;
  const now = steadyTime(
    () => passed + ahead,
    () => passed,
  );
  /** How far off the service's time is by then from what has really passed. */
  return (minutes: number, clockAhead: number) => {
    passed += minutes * MINUTE;
    ahead = clockAhead;
    return now() - passed;
  };
}

test("a clock that leaps is believed once it has kept to it, and small corrections at once", () => {
  const after = start(0);
  expect([after(15, 30_000), after(15, 0)]).toEqual([30_000, 0]);
  for (const leap of [30 * 24 * HOUR, -HOUR]) {
    expect([after(1, leap), after(5, leap), after(1, 0)]).toEqual([0, 0, 0]);
  }
  expect([after(1, HOUR), after(9, HOUR), after(1, HOUR), after(1, HOUR)]).toEqual([0, 0, HOUR, HOUR]);
});

test("a clock that was wrong at the start doesn't stay so for longer than it was", () => {
  const after = start(-HOUR);
  expect([after(1, -HOUR), after(1, 0), after(1, 0), after(1, 0)]).toEqual([-HOUR, -HOUR, -HOUR, 0]);
});
