/*
 * Runs the hooks and helpers that read the state against a real `AppStateStore`, behind a provider
 * whose engine is nothing but that store. Each test starts with a new store, so that no listener
 * or value passes from one to the next. Changes go in as parts that are merged over the current
 * state inside `act`, which lets React finish rendering before the next line looks.
 */
import { act, cleanup, renderHook } from "@testing-library/react";
import type { ReactNode } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Org } from "../../../contract/communities/community-records";
import type { ServerInfo } from "../../../contract/server-info";
import type { ClientEngine } from "../engine/client-engine";
import type { AppState } from "./app-state";
import { AppStateStore } from "./app-state-store";
import {
  EngineProvider,
  shallowEqual,
  useAppState,
  useCommunityChannelsEnabled,
  useEngine,
} from "./engine-context";
import { selector } from "./selector";

let store: AppStateStore;

beforeEach(() => {
  store = new AppStateStore();
});
afterEach(cleanup);

const wrapper = ({ children }: { children: ReactNode }) => (
  <EngineProvider engine={{ state: store } as ClientEngine}>{children}</EngineProvider>
);
const change = (part: Partial<AppState>) => act(() => store.update((state) => ({ ...state, ...part })));
const orgs = (...ids: string[]) => ids.map((id) => ({ id }) as Org);

test("only a change of the selected value renders again", () => {
  // `map` builds a new list on each call, so only `shallowEqual` lets the hook keep its old value.
  const render = vi.fn(() => useAppState((state) => state.orgs.map(({ id }) => id), shallowEqual));
  const { result } = renderHook(render, { wrapper });
  change({ orgs: orgs("a", "b") });
  change({ orgs: orgs("a", "b") });
  change({ threadRev: 1 });
  // One render for the empty list and one for ["a", "b"]. The same ids in new records, and a
  // change of another slice, select an equal list.
  expect(render).toHaveBeenCalledTimes(2);
  change({ orgs: orgs("b", "a") });
  expect(result.current).toEqual(["b", "a"]);
});

test("a selector that depends on the component's input follows it", () => {
  change({ orgs: orgs("a", "b") });
  const { result, rerender } = renderHook(({ at }) => useAppState((state) => state.orgs[at]?.id), {
    wrapper,
    initialProps: { at: 0 },
  });
  // The state is the same as before and only the selector is new: a value remembered by the state
  // alone would still be "a".
  rerender({ at: 1 });
  expect(result.current).toBe("b");
});

test("channels of communities are on when the server says so", () => {
  const { result } = renderHook(useCommunityChannelsEnabled, { wrapper });
  expect(result.current).toBe(false);
  change({ server: { features: ["community-channels"] } as ServerInfo });
  expect(result.current).toBe(true);
});

test("there is no engine outside its provider", () => {
  // React logs what a component throws while rendering, and this keeps the expected error out of
  // the output.
  vi.spyOn(console, "error").mockImplementation(() => {});
  expect(() => renderHook(useEngine)).toThrow("useEngine outside EngineProvider");
  vi.restoreAllMocks();
});

// The order of keys doesn't count. Two undefined values under different names are told apart only
// by `Object.hasOwn`, and an empty list from an empty record only by `Array.isArray`.
test.each([
  [{ a: 1, b: Number.NaN }, { b: Number.NaN, a: 1 }, true],
  [{ a: 1 }, { a: 1, b: 2 }, false],
  [{ a: undefined }, { b: undefined }, false],
  [[1, 2], [1, 2], true],
  [[1, 2], [2, 1], false],
  [[{}], [{}], false],
  [[], {}, false],
  [0, -0, false],
  [null, {}, false],
])("%o and %o", (one, other, equal) => {
  expect(shallowEqual(one, other)).toBe(equal);
});

test("a listener that leaves while it is told doesn't keep the others from hearing", () => {
  const heard: string[] = [];
  const leave = store.subscribe(() => {
    heard.push("first");
    leave();
  });
  store.subscribe(() => heard.push("second"));
  // An update that answers the same state tells nobody, or "second" would be heard three times.
  store.update((state) => state);
  change({ threadRev: 1 });
  change({ threadRev: 2 });
  expect(heard).toEqual(["first", "second", "second"]);
});

test("a shared selector works its value out again only for its own slices", () => {
  const derive = vi.fn(({ orgs }: Pick<AppState, "orgs">) => orgs.map(({ id }) => id));
  const select = selector(["orgs"], derive);
  change({ orgs: orgs("a") });
  const ids = select(store.get());
  change({ threadRev: 1 });
  expect(select(store.get())).toBe(ids);
  change({ orgs: orgs("b") });
  expect(select(store.get())).toEqual(["b"]);
  expect(derive).toHaveBeenCalledTimes(2);
});
