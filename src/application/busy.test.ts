/*
 * Takes two holds and releases one of them twice: the repeat neither lowers the count nor reports,
 * so four reports arrive, although the host rejects each of them.
 */
import { afterEach, expect, test, vi } from "vitest";
import { beginBusy, isAppBusy } from "./busy";

afterEach(() => vi.unstubAllGlobals());

test("the host hears that the page is busy until the last hold is released", async () => {
  const setBusy = vi.fn(async (_busy: boolean) => {
    throw new Error("refused");
  });
  vi.stubGlobal("vantroDesktop", { setBusy });
  const endCall = beginBusy();
  const endUpload = beginBusy();
  endCall();
  endCall();
  expect(isAppBusy()).toBe(true);
  endUpload();
  expect(isAppBusy()).toBe(false);
  expect(setBusy.mock.calls.flat()).toEqual([true, true, true, false]);
});
