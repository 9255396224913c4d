/** The order that a moved channel or category leaves behind. */

import {
  type ChannelGroup,
  categoryPositions,
  moveChannelToCategoryEnd,
} from "../../../community/channel-tree";
import type { saveCommunityLayout } from "../../../community/channels-api";
import type { DragItem } from "../../lists/drag-reorder";
import type { DropPlace } from "../../rail/rail-layout";

type Layout = Parameters<typeof saveCommunityLayout>[2];

const idsOf = ({ channels }: ChannelGroup) => channels.map(({ id }) => id);

/** Null when the drop means nothing. */
export function layoutAfterDrop(
  tree: readonly ChannelGroup[],
  source: DragItem,
  target: DragItem,
  place: DropPlace,
): Layout | null {
  if (source.kind === "category") {
    if (target.kind !== "category" || place === "into") return null;
    const order = tree.flatMap(({ categoryId }) => categoryId ?? []);
    const categories = insertBeside(order, source.id, target.id, place);
    return categories && { categories };
  }
  if (target.kind === "category") {
    const group = tree.find(({ categoryId }) => categoryId === target.id);
    return group && place === "into"
      ? { channels: moveChannelToCategoryEnd(source.id, target.id, idsOf(group)) }
      : null;
  }
  const group = tree.find((known) => idsOf(known).includes(target.id));
  const ids = group && insertBeside(idsOf(group), source.id, target.id, place);
  return ids ? { channels: categoryPositions(group.categoryId, ids) } : null;
}

function insertBeside(
  ids: readonly string[],
  moved: string,
  target: string,
  place: DropPlace,
): string[] | null {
  const others = ids.filter((id) => id !== moved);
  const at = others.indexOf(target);
  return at < 0 ? null : others.toSpliced(place === "after" ? at + 1 : at, 0, moved);
}
