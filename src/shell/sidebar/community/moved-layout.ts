/** Moved channels and categories stand in their new place at once, while the service still takes the new order. */
import { useCallback, useState } from "react";
import { errorMessageOr } from "../../../application/readable-error";
import type { CategoryRecord } from "../../../application/state/app-state";
import { useEngine } from "../../../application/state/engine-context";
import { announcePlace } from "../../../application/ui/announce";
import type { ChannelGroup, ChannelRow } from "../../../community/channels/channel-tree";
import { type ChannelPlace, saveCommunityLayout } from "../../../community/channels/channels-api";

export interface MovedLayout {
  /** All of them, in their order. */
  categories?: readonly string[];
  channels?: readonly ChannelPlace[];
}

/** What was moved, and everything as it stood before. */
interface Moved {
  id: string;
  tree: readonly ChannelGroup[];
}

export type SaveLayout = (layout: MovedLayout, what: Moved, otherwise: string) => void;

/** What couldn't be saved goes back to where it was, and the user is told why. */
export function useMovedLayouts(orgId: string): { moved: readonly MovedLayout[]; save: SaveLayout } {
  const engine = useEngine();
  const [moved, setMoved] = useState<readonly MovedLayout[]>([]);
  const save: SaveLayout = useCallback(
    (layout, what, otherwise) => {
      setMoved((earlier) => [...earlier, layout]);
      announceMoved(layout, what);
      void saveCommunityLayout(engine, orgId, layout, what.id)
        .catch((error) => engine.notice("error", errorMessageOr(error, otherwise)))
        .finally(() => setMoved((all) => all.filter((other) => other !== layout)));
    },
    [engine, orgId],
  );
  return { moved, save };
}

function announceMoved({ categories, channels = [] }: MovedLayout, { id, tree }: Moved): void {
  const order = categories ?? channels.map((channel) => channel.id);
  const place = order.indexOf(id);
  const row = tree.flatMap((group) => group.channels).find((channel) => channel.id === id);
  const categoryId = categories ? id : channels[place]?.categoryId;
  const category = tree.find((group) => group.categoryId === categoryId);
  announcePlace(place, order.length, row?.name, category?.title);
}

interface ChannelList {
  rows: readonly ChannelRow[];
  categories: readonly CategoryRecord[];
}

export function withMovedLayout({ rows, categories }: ChannelList, layout: MovedLayout): ChannelList {
  const places = new Map(layout.channels?.map((place) => [place.id, place]));
  const order = layout.categories ?? [];
  return {
    rows: rows.map((row) => {
      const place = places.get(row.id);
      return place ? { ...row, categoryId: place.categoryId, position: place.position } : row;
    }),
    categories: categories.map((category) => {
      const position = order.indexOf(category.id);
      return position < 0 ? category : { ...category, position };
    }),
  };
}
