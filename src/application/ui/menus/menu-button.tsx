import type { ReactNode } from "react";
import { AnchoredMenu, type MenuGroup, useMenuAnchor } from "./menu";

interface MenuButtonProps {
  /** The menu's name, and the button's where it shows only an icon. */
  label: string;
  entries: MenuGroup;
  /** What the button says to who listens, when the menu's name isn't enough. */
  buttonLabel?: string;
  title?: string;
  className?: string;
  children: ReactNode;
}

/** A button that opens a menu below itself. */
export function MenuButton(props: MenuButtonProps) {
  const { label, entries, buttonLabel = label, title, className = "icon-button", children } = props;
  const menu = useMenuAnchor();
  return (
    <>
      <button
        type="button"
        className={className}
        aria-label={buttonLabel}
        title={title}
        aria-haspopup="menu"
        aria-expanded={menu.anchor !== null}
        onClick={(event) => menu.open(event.currentTarget)}
      >
        {children}
      </button>
      <AnchoredMenu menu={menu} align="end" label={label} entries={entries} />
    </>
  );
}
