/** The quick reactions inside a menu. */
import type { KeyboardEvent, ReactNode } from "react";
import { isRightToLeft } from "../../../application/ui/viewport";
import { useText } from "../../../i18n/text";
import { QUICK_REACTIONS } from "./quick-reactions";
import "./quick-reaction-row.css";

interface QuickReactionsProps {
  onPick: (emoji: string) => void;
  /** Leads to all other emoji. */
  more: { label: string; icon: ReactNode; onSelect: () => void };
}

/** The menu's arrow keys go along its own children, so the buttons stand among them and the group only owns them. */
export function QuickReactions({ onPick, more }: QuickReactionsProps) {
  const text = useText();
  const quick = QUICK_REACTIONS.map((emoji) => ({
    label: `React ${emoji}`,
    icon: emoji,
    onSelect: () => onPick(emoji),
  }));
  const choices = [...quick, more];
  const idOf = (index: number) => `quick-reaction-${index}`;
  return (
    <>
      <fieldset
        aria-label={text("msg_quick_reactions")}
        aria-owns={choices.map((_, index) => idOf(index)).join(" ")}
      />
      {choices.map(({ label, icon, onSelect }, index) => (
        <button
          key={label}
          id={idOf(index)}
          type="button"
          role="menuitem"
          className="icon-button quick-reaction"
          aria-label={label}
          title={label}
          onKeyDown={moveAlong}
          onClick={onSelect}
        >
          {icon}
        </button>
      ))}
    </>
  );
}

/** The line is one step of the menu: across it goes from emoji to emoji, and down to what stands below. */
function moveAlong(event: KeyboardEvent<HTMLElement>): void {
  const { key, currentTarget } = event;
  const [next, previous] = isRightToLeft() ? ["ArrowLeft", "ArrowRight"] : ["ArrowRight", "ArrowLeft"];
  const { nextElementSibling, previousElementSibling } = currentTarget;
  const neighbour = key === next ? nextElementSibling : key === previous ? previousElementSibling : null;
  if (neighbour instanceof HTMLElement && neighbour.matches(".quick-reaction")) neighbour.focus();
  const below = currentTarget.parentElement?.querySelector<HTMLElement>(".menu-item");
  if (key !== "ArrowDown" || !below) return;
  event.preventDefault();
  event.stopPropagation();
  below.focus();
}
