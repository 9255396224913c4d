/** The order that a moved channel or category leaves behind. */
import type { DragItem, DropPlace } from "../../../application/ui/lists/drag-reorder";
import {
  type ChannelGroup,
  categoryPositions,
  moveChannelToCategoryEnd,
} from "../../../community/channels/channel-tree";
import type { MovedLayout } from "./moved-layout";

const idsOf = ({ channels }: ChannelGroup) => channels.map(({ id }) => id);

/** Null when the drop means nothing. */
export function layoutAfterDrop(
  tree: readonly ChannelGroup[],
  source: DragItem,
  target: DragItem,
  place: DropPlace,
): MovedLayout | null {
  if (source.kind === "category") {
    if (target.kind !== "category" || place === "into") return null;
    const order = tree.flatMap(({ categoryId }) => categoryId ?? []);
    const categories = insertBeside(order, source.id, target.id, place);
    return categories && { categories };
  }
  if (target.kind === "category") {
    const at = tree.findIndex(({ categoryId }) => categoryId === target.id);
    return at < 0 ? null : { channels: besideHead(tree, source.id, at, place) };
  }
  const group = tree.find((known) => idsOf(known).includes(target.id));
  const ids = group && insertBeside(idsOf(group), source.id, target.id, place);
  return ids ? { channels: categoryPositions(group.categoryId, ids) } : null;
}

/** Over a category's head is the end of what stands above it; below it is the category's own beginning. */
function besideHead(tree: readonly ChannelGroup[], channelId: string, at: number, place: DropPlace) {
  const group = tree[place === "before" ? at - 1 : at];
  const categoryId = group?.categoryId ?? null;
  const ids = group ? idsOf(group) : [];
  if (place !== "after") return moveChannelToCategoryEnd(channelId, categoryId, ids);
  return categoryPositions(categoryId, [channelId, ...ids.filter((id) => id !== channelId)]);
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
