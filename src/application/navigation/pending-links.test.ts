import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  capturePendingLinks,
  takePendingInvite,
  takePendingMessage,
  takePendingTemplate,
} from "./pending-links";

beforeEach(() => sessionStorage.clear());
afterEach(() => vi.unstubAllGlobals());

/** Opens the app at an address, and hands out what was kept of it. */
function openAt(address: string) {
  window.history.replaceState({ kept: true }, "", address);
  capturePendingLinks();
  return [takePendingInvite(), takePendingMessage(), takePendingTemplate()];
}

test.each([
  ["/join/ab-12cd", ["AB-12CD", null, null]],
  ["/join/ab%2D12/", ["AB-12", null, null]],
  ["/dms?x=1&invite=wxyz", ["WXYZ", null, null]],
  ["/m/c1/m_2/", [null, "/m/c1/m_2", null]],
  ["/m/c1/m2?invite=wxyz", ["WXYZ", null, null]],
  ["/template/aBc123/", [null, null, "ABC123"]],
])("a start at %s keeps its link, once, and shows the app's first page", (address, kept) => {
  expect(openAt(address)).toEqual(kept);
  expect(window.location.pathname + window.location.search).toBe("/home");
  expect(window.history.state).toEqual({ kept: true });
  expect([takePendingInvite(), takePendingMessage(), takePendingTemplate()]).toEqual([null, null, null]);
});

test.each(["/join/abc", "/join/%E0%A4%A", "/join/a b c d", "/m/c1", "/m/c.1/m2", "/template/abc"])(
  "%s is no link to keep",
  (address) => {
    expect(openAt(address)).toEqual([null, null, null]);
    expect(window.location.pathname).not.toBe("/home");
  },
);

test("a damaged stored value is dropped, not handed out", () => {
  sessionStorage.setItem("vantro.pendingMessage", "//elsewhere.example");
  expect(takePendingMessage()).toBeNull();
  expect(sessionStorage.length).toBe(0);
});

test("without session storage the link waits in memory", () => {
  vi.stubGlobal("sessionStorage", undefined);
  expect(openAt("/join/wxyz")[0]).toBe("WXYZ");
  expect(takePendingInvite()).toBeNull();
});
