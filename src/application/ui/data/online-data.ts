import { type DependencyList, useEffect, useEffectEvent } from "react";
import { useAppState } from "../../state/engine-context";
import { type ReplaceableData, useAsyncData } from "./async-data";

/** Loads as `useAsyncData` does, and tries what failed again as soon as the connection is back. */
export function useOnlineData<T>(loader: () => Promise<T>, dependencies: DependencyList): ReplaceableData<T> {
  const loaded = useAsyncData(loader, dependencies);
  useWhenOnline(() => {
    if (loaded.error !== null) loaded.reload();
  });
  return loaded;
}

/** Calls the listener whenever the connection is back, and first when the component is shown with one. */
export function useWhenOnline(listener: () => void): void {
  const isOnline = useAppState(({ connection }) => connection === "online");
  const tell = useEffectEvent(listener);
  useEffect(() => {
    if (isOnline) tell();
  }, [isOnline]);
}
