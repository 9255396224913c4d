/** The choice between the ways to the account's keys that need no e-mail. */
import { KeyRound, type LucideIcon, Smartphone } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useId } from "react";
import type { TextKey } from "../../../i18n/catalog/keys";
import { useText } from "../../../i18n/text";
import "./setup-ways.css";

export type Way = "phone" | "recovery";

/**
 * The order here is the order on screen, for the buttons and the tabs alike. Arrow keys in WayTabs
 * count on there being exactly two entries.
 */
const WAYS = [
  { way: "phone", label: "setup_way_phone", icon: Smartphone },
  { way: "recovery", label: "setup_way_recovery", icon: KeyRound },
] as const satisfies { way: Way; label: TextKey; icon: LucideIcon }[];

export function WayButtons({ onChoose }: { onChoose: (way: Way) => void }) {
  const text = useText();
  return (
    <div className="setup-ways">
      {WAYS.map(({ way, label, icon: Icon }) => (
        <button
          key={way}
          type="button"
          className={way === "phone" ? "button large wide" : "button secondary large wide"}
          onClick={() => onChoose(way)}
        >
          <Icon size={18} aria-hidden />
          {text(label)}
        </button>
      ))}
    </div>
  );
}

interface WayTabsProps {
  chosen: Way;
  onChoose: (way: Way) => void;
  children: ReactNode;
}

/**
 * Only the chosen tab can be reached with the Tab key; the arrow keys lead to the other one.
 */
export function WayTabs({ chosen, onChoose, children }: WayTabsProps) {
  const text = useText();
  // Ties the panel to its chosen tab by id, and keeps the ids apart if two sets are on one page.
  const id = useId();
  // With two tabs both arrows mean the same move: the first tab has a next sibling, the second has
  // none and falls back to the previous one. With three, the middle tab could not go back.
  const moveFocus = ({ key, currentTarget }: KeyboardEvent) => {
    if (key !== "ArrowLeft" && key !== "ArrowRight") return;
    const other = currentTarget.nextElementSibling ?? currentTarget.previousElementSibling;
    // Moves the focus without choosing; a click, Enter or Space then chooses.
    if (other instanceof HTMLElement) other.focus();
  };
  return (
    <>
      <div className="setup-ways-tabs" role="tablist" aria-label={text("setup_ways")}>
        {WAYS.map(({ way, label }) => (
          <button
            key={way}
            id={`${id}-${way}`}
            type="button"
            role="tab"
            aria-selected={way === chosen}
            tabIndex={way === chosen ? 0 : -1}
            onClick={() => onChoose(way)}
            onKeyDown={moveFocus}
          >
            {text(label)}
          </button>
        ))}
      </div>
      <div role="tabpanel" aria-labelledby={`${id}-${chosen}`}>
        {children}
      </div>
    </>
  );
}
