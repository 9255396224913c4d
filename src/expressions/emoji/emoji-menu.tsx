/** All emoji there are to choose from, beside the button that asked for them. */
import type { KeyboardEvent } from "react";
import { FOCUSABLE_SELECTOR } from "../../application/ui/keys/focus-stops";
import { PopupMenu } from "../../application/ui/menus/menu";
import { useCommunityExpressions } from "../library/expression-lists";
import { EmojiPicker } from "../picker";
import "./emoji-menu.css";

interface EmojiMenuProps {
  label: string;
  /** The community whose own emoji are among them. */
  orgId: string | null;
  anchor: HTMLElement;
  align?: "start" | "end";
  /** The menu is closed by then. */
  onPick: (emoji: string) => void;
  onClose: () => void;
}

export function EmojiMenu({ label, orgId, anchor, align = "end", onPick, onClose }: EmojiMenuProps) {
  const community = useCommunityExpressions(orgId, true);
  const pick = (emoji: string) => {
    onClose();
    onPick(emoji);
  };
  const custom = (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps a key from the menu around it
    <div className="emoji-menu" onKeyDown={moveInside}>
      <EmojiPicker onPick={pick} community={community} />
    </div>
  );
  return <PopupMenu {...{ anchor, label, align, onClose }} entries={[{ custom }]} onDone={onClose} />;
}

/** The Tab key closes a menu; here it first leads through what there is beside the emoji. */
function moveInside(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== "Tab") return;
  const elements = event.currentTarget.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR);
  const stops = [...elements].filter(({ tabIndex }) => tabIndex >= 0);
  if (event.target !== stops.at(event.shiftKey ? 0 : -1)) event.stopPropagation();
}
