import { expect, test, vi } from "vitest";
import { resetPreferences, updatePreferences } from "../application/preferences/prefs";
import { renderSignedIn } from "../testing/signed-in";
import { IDLE_CALL_STATE } from "./call-state";
import { pushToTalk } from "./own-media";
import { usePushToTalkKey } from "./push-to-talk";

vi.mock("./own-media", () => ({ pushToTalk: vi.fn() }));

function Composer() {
  usePushToTalkKey();
  return <input />;
}

test("the key talks while it is held, but a letter that is written doesn't", async () => {
  updatePreferences({ pushToTalk: true, pttKey: "KeyV" });
  await renderSignedIn(<Composer />, { state: { call: { ...IDLE_CALL_STATE, phase: "connected" } } });
  const press = (type: string, code: string, target: EventTarget = document.body, repeat = false) =>
    target.dispatchEvent(
      new KeyboardEvent(type, { code, key: code.slice(-1), repeat, bubbles: true, cancelable: true }),
    );
  const told = () => {
    const calls = vi.mocked(pushToTalk).mock.calls.map(([, isDown]) => isDown);
    vi.mocked(pushToTalk).mockClear();
    return calls;
  };
  // Nobody who has just chosen it, or changed it, is heard before they hold it.
  expect(told()).toEqual([false]);
  const field = document.querySelector("input") ?? document.body;
  press("keydown", "KeyV");
  press("keydown", "KeyB");
  press("keyup", "KeyV");
  expect(told()).toEqual([true, false]);
  const isTyped = (repeat: boolean) => press("keydown", "KeyV", field, repeat);
  expect([isTyped(false), isTyped(true), told()]).toEqual([true, true, []]);
  // A text may get the focus while somebody talks.
  press("keydown", "KeyV");
  expect([isTyped(true), told()]).toEqual([false, [true]]);
  press("keyup", "KeyV", field);
  expect([isTyped(false), told()]).toEqual([true, [false]]);
  press("keydown", "KeyV");
  window.dispatchEvent(new Event("blur"));
  expect(told()).toEqual([true, false]);

  updatePreferences({ pttKey: "ControlRight" });
  await vi.waitFor(() => expect(told()).toEqual([false, false]));
  press("keydown", "ControlRight", field);
  expect(told()).toEqual([true]);
  resetPreferences();
});
