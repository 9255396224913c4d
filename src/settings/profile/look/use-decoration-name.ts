/*
 * Finds the label of a decoration: built-in frames have theirs in a table, others are looked up in
 * the fetched list.
 */
import { isAvatarFrame } from "../../../../contract/people/collectible-records";
import { useEngine } from "../../../application/state/engine-context";
import { useAsyncData } from "../../../application/ui/data/async-data";
import { fetchDecorations } from "../../../people/look/collectibles-api";
import { BUILT_IN_FRAMES } from "../../../people/look/look-tables";

/** Only decorations that the app doesn't know by itself are asked for. */
export function useDecorationName(id: string | null): string {
  const engine = useEngine();
  const { data } = useAsyncData(async () => {
    // Hooks can't be called conditionally, so the request is skipped in here.
    if (id === null || isAvatarFrame(id)) return null;
    return (await fetchDecorations(engine)).decorations.find((decoration) => decoration.id === id);
  }, [engine, id]);
  if (id === null) return "None";
  if (isAvatarFrame(id)) return BUILT_IN_FRAMES[id].label;
  // Data of the id chosen before must not name the new one; until they match, "…" is shown.
  return data?.id === id ? data.name : "…";
}
