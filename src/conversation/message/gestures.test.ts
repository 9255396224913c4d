import { expect, test, vi } from "vitest";
import { DoubleTapTracker, LongPressTracker, SwipeTracker } from "./gestures";

const at = (x: number, y = 0, time = 0) => ({ x, y, time });

test("a finger that rests asks for the menu, one that moves or leaves doesn't", () => {
  vi.useFakeTimers();
  const onHold = vi.fn();
  const press = new LongPressTracker(onHold);
  press.down(at(0));
  press.move(at(11));
  vi.runAllTimers();
  press.down(at(0));
  press.end();
  vi.runAllTimers();
  expect(onHold).not.toHaveBeenCalled();

  press.down(at(0));
  press.move(at(9));
  vi.advanceTimersByTime(449);
  expect(onHold).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1);
  expect(onHold).toHaveBeenCalledOnce();
  vi.useRealTimers();
});

test.each([
  ["far enough", [at(-20, 3), at(-70, 30)], -70, true],
  ["not far enough", [at(-20), at(-60)], -60, false],
  ["as far as it goes", [at(-20), at(-300)], -96, true],
  ["and back", [at(-80), at(-5)], -5, false],
  ["to the right", [at(20), at(-80)], 0, false],
  ["mostly downwards", [at(-12, 13), at(-80, 13)], 0, false],
])("a message is drawn aside: %s", (_name, moves, shift, hasFired) => {
  const swipe = new SwipeTracker();
  swipe.down(at(0));
  expect(moves.map((move) => swipe.move(move)).at(-1)).toBe(shift);
  expect(swipe.up()).toBe(hasFired);
  expect(swipe.move(at(-90))).toBe(0);
});

test("two quick taps at one place are a pair, and the third begins another", () => {
  const taps = new DoubleTapTracker();
  expect([at(0, 0, 0), at(20, 0, 200), at(20, 0, 300), at(20, 0, 650)].map((tap) => taps.tap(tap))).toEqual([
    false,
    true,
    false,
    false,
  ]);
  expect(taps.tap(at(50, 0, 700))).toBe(false);
});
