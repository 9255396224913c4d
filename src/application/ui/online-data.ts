import { type DependencyList, useEffect, useEffectEvent } from "react";
import { useAppState } from "../state/engine-context";
import { type AsyncData, useAsyncData } from "./async-data";

/** Loads as `useAsyncData` does, and tries what failed again as soon as the connection is back. */
export function useOnlineData<T>(loader: () => Promise<T>, dependencies: DependencyList): AsyncData<T> {
  const loaded = useAsyncData(loader, dependencies);
  const isOnline = useAppState(({ connection }) => connection === "online");
  const tryAgain = useEffectEvent(() => {
    if (loaded.error !== null) loaded.reload();
  });
  useEffect(() => {
    if (isOnline) tryAgain();
  }, [isOnline]);
  return loaded;
}
