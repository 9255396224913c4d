/** Lists that are saved as a whole: what was in them before keeps its id, and with it what others have tied to it. */
import { newId } from "./secrets";

export function withKeptIds<Item extends { id?: string }>(
  items: readonly Item[],
  known: readonly { id: string }[],
  kind: string,
): (Item & { id: string })[] {
  const kept = new Set(known.map(({ id }) => id));
  // Each id is given once, whatever the request says.
  return items.map((item) => ({ ...item, id: item.id && kept.delete(item.id) ? item.id : newId(kind) }));
}
