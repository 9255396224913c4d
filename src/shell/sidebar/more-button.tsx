import { Ellipsis } from "lucide-react";
import type { MenuAnchor } from "../../application/ui/menus/menu";

interface MoreButtonProps {
  /** What the menu is for. */
  of: string;
  /** The row's own menu, which a right click and a long press open too. */
  menu: MenuAnchor;
  className?: string;
}

export function MoreButton({ of, menu, className = "" }: MoreButtonProps) {
  return (
    <button
      type="button"
      className={`icon-button ${className}`}
      aria-label={`More for ${of}`}
      aria-haspopup="menu"
      aria-expanded={menu.anchor !== null}
      data-no-drag
      onClick={(event) => menu.open(event.currentTarget)}
    >
      <Ellipsis size={16} aria-hidden />
    </button>
  );
}
