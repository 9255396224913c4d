import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  answerPendingLink,
  capturePendingLinks,
  takePendingInvite,
  takePendingMessage,
  takePendingTemplate,
} from "./pending-links";

beforeEach(() => sessionStorage.clear());
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
  answerPendingLink("invite");
  answerPendingLink("template");
});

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

test("without storage the link waits in memory", () => {
  vi.stubGlobal("localStorage", undefined);
  expect(openAt("/join/wxyz")[0]).toBe("WXYZ");
  expect(takePendingInvite()).toBeNull();
});

const DAY_MS = 24 * 60 * 60_000;

/** What a window asks at its start, when the last one was closed some days ago. */
async function laterWindow(days: number) {
  vi.setSystemTime(Date.now() + days * DAY_MS);
  sessionStorage.clear();
  vi.resetModules();
  const links = await import("./pending-links");
  return { links, asked: [links.takePendingInvite(), links.takePendingTemplate()] };
}

test.each([
  ["invite", "/join/wxyz", ["WXYZ", null]],
  ["template", "/template/abc123", [null, "ABC123"]],
] as const)(
  "an %s that a window was closed over comes again until it is answered",
  async (kind, address, link) => {
    vi.useFakeTimers({ toFake: ["Date"] });
    openAt(address);
    const { links, asked } = await laterWindow(2);
    expect(asked).toEqual(link);
    // The screens of one account have ended without an answer, and those of another begin.
    links.askAgain();
    expect([links.takePendingInvite(), links.takePendingTemplate()]).toEqual(link);
    links.answerPendingLink(kind);
    links.askAgain();
    expect([links.takePendingInvite(), links.takePendingTemplate()]).toEqual([null, null]);
    expect((await laterWindow(0)).asked).toEqual([null, null]);

    openAt(address);
    expect((await laterWindow(8)).asked).toEqual([null, null]);
  },
);

test("closing a dialog that no link has led to answers none", () => {
  window.history.replaceState(null, "", "/join/wxyz");
  capturePendingLinks();
  answerPendingLink("invite");
  expect(takePendingInvite()).toBe("WXYZ");
});
