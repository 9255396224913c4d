/** How screens reach the engine of the signed-in account and read its state. */
import {
  createContext,
  createElement,
  type ReactNode,
  useContext,
  useRef,
  useSyncExternalStore,
} from "react";
import type { ClientEngine } from "../engine/client-engine";
import type { AppState } from "./app-state";
import { hasCommunityChannels, hasServerFeature } from "./server-features";

const EngineContext = createContext<ClientEngine | null>(null);

export function EngineProvider({ engine, children }: { engine: ClientEngine; children: ReactNode }) {
  return createElement(EngineContext, { value: engine }, children);
}

/** For what also stands where nobody is signed in. */
export function useEngineIfAny(): ClientEngine | null {
  return useContext(EngineContext);
}

export function useEngine(): ClientEngine {
  const engine = useEngineIfAny();
  if (!engine) throw new Error("useEngine outside EngineProvider");
  return engine;
}

/**
 * Renders again when the selected value changes. A selector that builds a new list or record each time needs
 * `shallowEqual`, or every change of the state renders its component.
 */
export function useAppState<Value>(
  select: (state: AppState) => Value,
  equal: (one: Value, other: Value) => boolean = Object.is,
): Value {
  const { state: store } = useEngine();
  const last = useRef<{ state: AppState; select: typeof select; value: Value } | null>(null);
  return useSyncExternalStore(store.subscribe, () => {
    const state = store.get();
    if (last.current?.state === state && last.current.select === select) return last.current.value;
    const selected = select(state);
    const value = last.current && equal(last.current.value, selected) ? last.current.value : selected;
    last.current = { state, select, value };
    return value;
  });
}

export function useServerFeature(feature: string): boolean {
  return useAppState((state) => hasServerFeature(state, feature));
}

export function useCommunityChannelsEnabled(): boolean {
  return useAppState(hasCommunityChannels);
}

/** Whether two lists or two records hold the very same values. */
export function shallowEqual(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (!isObject(one) || !isObject(other) || Array.isArray(one) !== Array.isArray(other)) return false;
  // By their places, and not by the names of these: some lists have thousands of items, and are compared all the time.
  if (Array.isArray(one) && Array.isArray(other)) {
    return one.length === other.length && one.every((value, at) => Object.is(value, other[at]));
  }
  const keys = Object.keys(one);
  return (
    keys.length === Object.keys(other).length &&
    keys.every((key) => Object.hasOwn(other, key) && Object.is(one[key], other[key]))
  );
}

function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null;
}
