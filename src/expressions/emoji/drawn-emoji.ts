/** The system's font may be older than the newest emoji, and would show boxes in their place. */
import type { EmojiGroup, EmojiItem } from "./emoji-catalog";

const SIDE = 16;

export function withoutBoxes(
  groups: readonly EmojiGroup[],
  isDrawn: (emoji: string) => boolean = hasPicture,
): EmojiGroup[] {
  const items = groups.flatMap((group) => group.items);
  const versions = [...new Set(items.map(({ version }) => version))].sort((one, other) => other - one);
  // A font learns the emoji of one version together, so one speaks for all. Joined ones may be parts that are older.
  const speaks = (item: EmojiItem) => [...item.emoji].length === 1;
  const newest = versions.find((version) => {
    const item = items.find((other) => other.version === version && speaks(other));
    return item !== undefined && isDrawn(item.emoji);
  });
  return groups.map(({ id, items }) => ({
    id,
    items: items.filter(({ version }) => version <= (newest ?? Number.POSITIVE_INFINITY)),
  }));
}

/** Pictures have colours; a box is drawn in that of the text. */
function hasPicture(emoji: string): boolean {
  const canvas = document.createElement("canvas");
  canvas.width = SIDE;
  canvas.height = SIDE;
  const context = canvas.getContext("2d", { willReadFrequently: true });
  if (!context) return true;
  context.font = `${SIDE}px sans-serif`;
  context.textBaseline = "top";
  context.fillText(emoji, 0, 0);
  const { data } = context.getImageData(0, 0, SIDE, SIDE);
  return data.some((value, at) => at % 4 === 0 && value !== data[at + 1]);
}
