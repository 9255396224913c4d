/** Leads to the categories of a long list of emoji. */
import {
  Clock,
  Flag,
  Hand,
  Heart,
  Leaf,
  Lightbulb,
  type LucideIcon,
  Plane,
  Smile,
  Trophy,
  Users,
  Utensils,
} from "lucide-react";
import type { KeyboardEvent } from "react";
import { isRightToLeft } from "../../application/ui/viewport";
import { EMOJI_CATEGORIES, type EmojiCategory } from "./emoji-catalog";

const ICONS: Readonly<Record<EmojiCategory, LucideIcon>> = {
  community: Users,
  recent: Clock,
  smileys: Smile,
  people: Hand,
  nature: Leaf,
  food: Utensils,
  travel: Plane,
  activities: Trophy,
  objects: Lightbulb,
  symbols: Heart,
  flags: Flag,
};

interface CategoryTabsProps {
  /** Whether a community's own emoji could be among them. */
  hasCommunity: boolean;
  /** The categories that have anything. */
  present: readonly string[];
  current: string | undefined;
  onChoose: (id: EmojiCategory) => void;
}

export function CategoryTabs({ hasCommunity, present, current, onChoose }: CategoryTabsProps) {
  const categories = EMOJI_CATEGORIES.filter(({ id }) => id !== "community" || hasCommunity);
  return (
    <div className="emoji-picker-tabs" role="tablist" aria-label="Emoji categories" onKeyDown={moveAlong}>
      {categories.map(({ id, label }) => {
        const Icon = ICONS[id];
        return (
          <button
            key={id}
            type="button"
            role="tab"
            className="icon-button"
            aria-label={label}
            title={label}
            aria-selected={id === current}
            // The row is one stop for the Tab key.
            tabIndex={id === current ? 0 : -1}
            disabled={!present.includes(id)}
            onClick={() => onChoose(id)}
          >
            <Icon size={18} aria-hidden />
          </button>
        );
      })}
    </div>
  );
}

function moveAlong({ key, currentTarget, target }: KeyboardEvent<HTMLElement>): void {
  const [next, previous] = isRightToLeft() ? ["ArrowLeft", "ArrowRight"] : ["ArrowRight", "ArrowLeft"];
  if (key !== next && key !== previous) return;
  const tabs = [...currentTarget.querySelectorAll<HTMLElement>("button:not(:disabled)")];
  const at = tabs.indexOf(target as HTMLElement);
  const tab = tabs.at((at + (key === next ? 1 : -1)) % tabs.length);
  tab?.focus();
  tab?.click();
}
