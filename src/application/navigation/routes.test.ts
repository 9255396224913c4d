import { act, renderHook } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import {
  installLinkInterception,
  navigatePath,
  onRouteChange,
  parseRoute,
  routeFromInternalLink,
  routePath,
  useRoute,
} from "./routes";

const ORIGIN = "https://app.vantro.example";

describe("paths", () => {
  it.each([
    ["", { section: "home", conversationId: null }],
    ["/settings/nosuchpage", { section: "settings", settingsPage: "profile" }],
    ["/workspace", { section: "workspace", workspacePage: "overview" }],
    ["/home/c/abc/thread/m1", { conversationId: "abc", panel: "thread", threadRoot: "m1" }],
    ["/home/c/abc/thread", { conversationId: "abc", panel: null }],
    ["/dms/c/abc/members/more?x=1", { section: "dms", conversationId: "abc", panel: "members" }],
    ["/dms/c/a.b", { section: "dms", conversationId: null }],
    ["/dms/c/constructor", { section: "dms", conversationId: null }],
    ["/home/c/%E0%A4%A", { section: "home", conversationId: null }],
  ])("reads %s", (path, expected) => expect(parseRoute(path)).toMatchObject(expected));

  it("drops a thread panel without its root", () => {
    expect(routePath({ section: "home", conversationId: "a", panel: "thread" })).toBe("/home/c/a");
  });

  it.each([
    ["/#/dms/c/x", "/dms/c/x"],
    ["/discover/anything?q=1", "/discover"],
    [`${ORIGIN}/home/c/abc/pinned`, "/home/c/abc/pinned"],
    ["/oauth/authorize", null],
    ["/dms/c/a.b", null],
    ["/legal/terms", null],
    ["https://elsewhere.example/home", null],
    ["http://", null],
  ])("takes the link %s as %s", (href, path) => expect(routeFromInternalLink(href, ORIGIN)).toBe(path));
});

describe("navigation", () => {
  let stop: () => void;
  const changed = vi.fn();
  beforeEach(() => {
    window.history.replaceState(null, "", "/home");
    const stopLinks = installLinkInterception();
    const stopListening = onRouteChange(changed);
    stop = () => {
      stopLinks();
      stopListening();
    };
  });
  afterEach(() => {
    stop();
    changed.mockClear();
    document.body.replaceChildren();
  });

  it("is silent when the address is already shown", () => {
    navigatePath("/home");
    expect(changed).not.toHaveBeenCalled();
    navigatePath("/dms");
    expect(changed).toHaveBeenCalledTimes(1);
    expect(window.location.pathname).toBe("/dms");
  });

  it("drops a fragment even when the path stays", () => {
    window.history.replaceState(null, "", "/home#part");
    navigatePath("/home");
    expect(window.location.hash).toBe("");
    expect(changed).toHaveBeenCalledTimes(1);
  });

  it.each([
    ["/#/dms/c/x", "/dms/c/x"],
    ["/settings/account#/nowhere", "/home"],
  ])("carries the old address %s over to %s", (old, path) => {
    const entries = window.history.length;
    window.history.replaceState(null, "", old);
    window.dispatchEvent(new Event("hashchange"));
    expect(window.location.pathname + window.location.hash).toBe(path);
    expect(window.history.length).toBe(entries);
  });

  it("shows screens a new route only when the path has changed", () => {
    const { result } = renderHook(useRoute);
    const first = result.current;
    act(() => navigatePath("/home?tab=2"));
    expect(result.current).toBe(first);
    act(() => navigatePath("/dms/c/x"));
    expect(result.current).toMatchObject({ section: "dms", conversationId: "x" });
  });

  it.each([
    ["<a href='/dms'><b>x</b></a>", {}, true],
    ["<a href='/dms' target='_blank'><b>x</b></a>", {}, false],
    ["<a href='/dms' download><b>x</b></a>", {}, false],
    ["<a href='/dms'><b>x</b></a>", { ctrlKey: true }, false],
    ["<a href='https://elsewhere.example/dms'><b>x</b></a>", {}, false],
  ])("intercepts %s with %o: %s", (html, keys, intercepted) => {
    document.body.innerHTML = html;
    const click = new MouseEvent("click", { bubbles: true, cancelable: true, ...keys });
    document.querySelector("b")?.dispatchEvent(click);
    expect(click.defaultPrevented).toBe(intercepted);
  });
});
