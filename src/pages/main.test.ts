import { expect, test, vi } from "vitest";
import { installFakeDesktop } from "./testing/fake-desktop";

test("a page whose screens can't be loaded says so, offers another try and may be quit", async () => {
  const failure = new TypeError("Failed to fetch dynamically imported module");
  vi.doMock("./mount", () => {
    throw failure;
  });
  vi.stubGlobal("reportError", vi.fn());
  const { desktop } = installFakeDesktop();
  Object.assign(document, { fonts: { load: async () => [] } });
  document.body.innerHTML = '<div id="desktop-root"></div>';
  await import("./main");
  expect(document.querySelector("h1")?.textContent).toBe("Vantro could not start");
  expect(document.querySelector("button")?.textContent).toBe("Try again");
  expect(desktop.setBusy).toHaveBeenCalledExactlyOnceWith(false);
});
