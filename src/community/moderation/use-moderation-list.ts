import type { DependencyList } from "react";
import { useAppState } from "../../application/state/engine-context";
import type { AsyncData } from "../../application/ui/data/async-data";
import { useListData } from "../../application/ui/lists/list-data";

/** A list of moderators, which another moderator may change at any time. */
export function useModerationList<T>(loader: () => Promise<T>, dependencies: DependencyList): AsyncData<T> {
  const revision = useAppState(({ moderationRev }) => moderationRev);
  return useListData(loader, [...dependencies, revision]);
}
