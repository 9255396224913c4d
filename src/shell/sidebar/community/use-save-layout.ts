import { useCallback } from "react";
import { errorMessageOr } from "../../../application/readable-error";
import { useEngine } from "../../../application/state/engine-context";
import { saveCommunityLayout } from "../../../community/channels-api";

type Layout = Parameters<typeof saveCommunityLayout>[2];

/** Saves the new order, or says why it stays as it was. */
export function useSaveLayout(orgId: string): (layout: Layout, otherwise: string) => void {
  const engine = useEngine();
  return useCallback(
    (layout, otherwise) => {
      saveCommunityLayout(engine, orgId, layout).catch((error) =>
        engine.notice("error", errorMessageOr(error, otherwise)),
      );
    },
    [engine, orgId],
  );
}
