/*
 * Checks what the page says about installing the app, from the browser's events and from what the
 * navigator tells. The module keeps the offer and the installed state to itself, so each test
 * imports it anew, after its stubs are in place.
 */
import { beforeEach, expect, test, vi } from "vitest";

beforeEach(() => {
  vi.resetModules();
  vi.unstubAllGlobals();
  // No window counts as standalone by its display mode, which leaves `navigator.standalone` to
  // decide.
  vi.stubGlobal("matchMedia", () => ({ matches: false }));
});

async function listening() {
  const install = await import("./install-prompt");
  install.listenForInstallPrompt();
  return install;
}

test.each([["accepted"], ["dismissed"]])("an offer is kept, shown once, and %s", async (outcome) => {
  const { installState, promptInstall } = await listening();
  // Without an offer there is nothing to show, and the answer is no.
  expect(await promptInstall()).toBe(false);
  const prompt = vi.fn(async () => {});
  const offer = new Event("beforeinstallprompt", { cancelable: true });
  window.dispatchEvent(Object.assign(offer, { prompt, userChoice: Promise.resolve({ outcome }) }));
  expect([offer.defaultPrevented, installState()]).toEqual([true, "available"]);
  const answer = promptInstall();
  // The offer is given up before the browser's prompt is answered, so a second press can't show it
  // again.
  expect(installState()).toBe("unavailable");
  expect(await answer).toBe(outcome === "accepted");
  expect(prompt).toHaveBeenCalledOnce();
  window.dispatchEvent(new Event("appinstalled"));
  expect(installState()).toBe("installed");
});

// A Macintosh with 5 touch points counts as an iOS device, and one with 0 doesn't. Standalone
// outranks both.
test.each([
  ["Mozilla/5.0 (iPhone; CPU iPhone OS 17_0)", 5, false, "ios"],
  ["Mozilla/5.0 (Macintosh; Intel Mac OS X)", 5, false, "ios"],
  ["Mozilla/5.0 (Macintosh; Intel Mac OS X)", 0, false, "unavailable"],
  ["Mozilla/5.0 (iPhone; CPU iPhone OS 17_0)", 5, true, "installed"],
])("%s with %i fingers, on the home screen: %s", async (userAgent, maxTouchPoints, standalone, state) => {
  vi.stubGlobal("navigator", { userAgent, maxTouchPoints, standalone });
  const { installState } = await import("./install-prompt");
  expect(installState()).toBe(state);
});
