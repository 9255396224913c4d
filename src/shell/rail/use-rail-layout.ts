/** The order and the folders that the user gave their communities, kept for all their devices. */
import { useCallback, useMemo } from "react";
import { PERSONAL_WORKSPACE } from "../../../contract/conversations/workspace-prefs";
import { orderCommunitiesForRail } from "../../application/lists/conversation-lists";
import { changePreferences } from "../../application/preferences/workspace-prefs-sync";
import {
  shallowEqual,
  useAppState,
  useEngine,
  useServerFeature,
} from "../../application/state/engine-context";
import { cleanRailFolders, type RailLayout } from "./rail-layout";

interface KeptRailLayout {
  layout: RailLayout;
  /** The service keeps folders. */
  hasFolders: boolean;
  save: (layout: RailLayout) => void;
}

export function useRailLayout(): KeptRailLayout {
  const engine = useEngine();
  const hasFolders = useServerFeature("rail-folders");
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
