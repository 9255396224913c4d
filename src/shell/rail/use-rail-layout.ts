/** The order and the folders that the user gave their communities, kept for all their devices. */
import { useCallback, useMemo } from "react";
import { orderCommunitiesForRail } from "../../application/conversation-lists";
import { shallowEqual, useAppState, useEngine } from "../../application/state/engine-context";
import { PERSONAL_WORKSPACE } from "../../application/workspace-prefs";
import { changePreferences } from "../../application/workspace-prefs-sync";
import { cleanRailFolders, type RailLayout } from "./rail-layout";

interface KeptRailLayout {
  layout: RailLayout;
  /** The service keeps folders. */
  hasFolders: boolean;
  save: (layout: RailLayout) => void;
}

export function useRailLayout(): KeptRailLayout {
  const engine = useEngine();
  const hasFolders = useAppState(({ server }) => server?.features.includes("rail-folders") ?? false);
  const order = useAppState((state) => orderCommunitiesForRail(state).map(({ id }) => id), shallowEqual);
  const stored = useAppState(({ nav }) => nav[PERSONAL_WORKSPACE]?.railFolders);
  const layout = useMemo(
    () => ({ order, folders: hasFolders ? cleanRailFolders(stored ?? [], order) : [] }),
    [order, stored, hasFolders],
  );
  const save = useCallback(
    (next: RailLayout) => {
      const orgIds = [...next.order];
      const folders = [...next.folders];
      changePreferences(
        engine,
        PERSONAL_WORKSPACE,
        hasFolders ? { op: "railLayout", orgIds, folders } : { op: "railOrder", orgIds },
      ).catch(() => engine.notice("error", "Couldn't save the new order. Try again."));
    },
    [engine, hasFolders],
  );
  return { layout, hasFolders, save };
}
