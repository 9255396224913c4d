/** The menu of buttons, context menus and nested submenus. */
import { Check, ChevronLeft, ChevronRight, type LucideProps, X } from "lucide-react";
import {
  type ComponentType,
  type CSSProperties,
  type KeyboardEvent as ReactKeyboardEvent,
  type MouseEvent as ReactMouseEvent,
  type ReactNode,
  type SyntheticEvent,
  useCallback,
  useEffect,
  useRef,
  useState,
} from "react";
import { createPortal, flushSync } from "react-dom";
import { useFocusTrap } from "../keys/focus";
import { isEditableTarget } from "../keys/focus-stops";
import { PHONE_LAYOUT_QUERY } from "../viewport";
import { longPressHandlers } from "./long-press";
import { arrowTowards, useAnchorFocus, useChainEnd, useMenuKeys, usePosition } from "./menu-behaviour";
import type { MenuPoint } from "./place-menu";
import "./menu.css";

export interface MenuItem {
  label: string;
  hint?: string;
  icon?: ComponentType<LucideProps>;
  danger?: boolean;
  disabled?: boolean;
  /** A check box: choosing it leaves the menu open. */
  toggle?: boolean;
  checked?: boolean;
  onSelect?: () => void;
  submenu?: readonly MenuEntry[];
}

export type MenuEntry = "separator" | { heading: string } | { custom: ReactNode } | MenuItem;

/** Entries that belong together, and groups of them. What isn't offered just now stands as false or null. */
export type MenuGroup = readonly (MenuEntry | MenuGroup | false | null)[];

interface PopupMenuProps {
  anchor: HTMLElement;
  entries: readonly MenuEntry[];
  /** Closes this menu only. */
  onClose: () => void;
  /** Closes the whole chain of menus. */
  onDone: () => void;
  align?: "start" | "end";
  label: string;
  /** The pointer's position, for a context menu. */
  point?: MenuPoint | null;
  /** A submenu, placed beside its item. */
  beside?: boolean;
  /** The pointer has reached this menu. */
  onEnter?: () => void;
}

const OPEN_SUBMENU_AFTER = 120;
const CLOSE_SUBMENU_AFTER = 200;

export function PopupMenu(props: PopupMenuProps) {
  const { anchor, entries, onClose, onDone, align = "start", label, point = null, beside = false } = props;
  const menu = useRef<HTMLDivElement>(null);
  const [isPhone] = useState(() => window.matchMedia(PHONE_LAYOUT_QUERY).matches);
  const [submenu, setSubmenu] = useState<{ index: number; anchor: HTMLElement } | null>(null);
  const [lastOpened, setLastOpened] = useState<number | null>(null);
  const position = usePosition(menu, anchor, align, point, beside);
  useFocusTrap(menu, isPhone && submenu === null, true);
  useMenuKeys(menu, anchor, beside, isPhone, onClose, onDone);
  useChainEnd(anchor, beside, isPhone, onDone);
  useAnchorFocus(menu, beside, onDone);

  const hoverTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(hoverTimer.current), []);
  const openSubmenu = (index: number, element: HTMLElement) => {
    setSubmenu((open) => (open?.index === index ? open : { index, anchor: element }));
    setLastOpened(index);
  };
  const hover = (index: number, item: MenuItem, element: HTMLElement) => {
    clearTimeout(hoverTimer.current);
    hoverTimer.current = item.submenu?.length
      ? setTimeout(() => openSubmenu(index, element), OPEN_SUBMENU_AFTER)
      : setTimeout(() => setSubmenu(null), CLOSE_SUBMENU_AFTER);
  };
  const select = (item: MenuItem) => {
    // The focus is back before the choice acts on what has it.
    if (!item.toggle) flushSync(onDone);
    item.onSelect?.();
  };

  const openItem = submenu && menuItem(entries[submenu.index]);

  return createPortal(
    <>
      {!beside && <div className="menu-scrim" />}
      <div
        ref={menu}
        className={beside ? "menu menu-submenu" : "menu"}
        role="menu"
        tabIndex={-1}
        aria-label={label}
        inert={isPhone && submenu !== null}
        style={menuStyle(position)}
        onMouseEnter={props.onEnter}
      >
        <div className="menu-phone-head">
          {beside && (
            <button
              type="button"
              className="icon-button"
              aria-label="Back to previous menu"
              onClick={onClose}
            >
              <ChevronLeft className="turns" size={18} aria-hidden />
            </button>
          )}
          <span>{label}</span>
          <button type="button" className="icon-button" aria-label={`Close ${label} menu`} onClick={onDone}>
            <X size={18} aria-hidden />
          </button>
        </div>
        {entries.map((entry, index) => (
          <Entry
            // biome-ignore lint/suspicious/noArrayIndexKey: two may be called alike, and have no other name
            key={index}
            entry={entry}
            open={submenu?.index === index}
            takesFocus={lastOpened === index}
            onOpen={(element) => openSubmenu(index, element)}
            onHover={(item, element) => hover(index, item, element)}
            onSelect={select}
          />
        ))}
      </div>
      {submenu && openItem && (
        <PopupMenu
          key={submenu.index}
          anchor={submenu.anchor}
          entries={openItem.submenu ?? []}
          label={openItem.label}
          onClose={() => setSubmenu(null)}
          onDone={onDone}
          // On its way here the pointer may have crossed items that would close this menu.
          onEnter={() => clearTimeout(hoverTimer.current)}
          beside
        />
      )}
    </>,
    document.body,
  );
}

function menuItem(entry: MenuEntry | undefined): MenuItem | null {
  return typeof entry === "object" && "label" in entry ? entry : null;
}

/** Custom properties, because a phone's stylesheet places the menu at the bottom edge instead. */
function menuStyle(position: { top: number; left: number } | undefined): CSSProperties {
  const { top, left } = position ?? { top: 0, left: 0 };
  const place = { "--menu-top": `${top}px`, "--menu-left": `${left}px` };
  return { ...place, visibility: position ? "visible" : "hidden" };
}

interface EntryProps {
  entry: MenuEntry;
  open: boolean;
  /** Where a phone's menu goes on after its submenu: until then it was inert, and nothing in it had the focus. */
  takesFocus: boolean;
  onOpen: (element: HTMLElement) => void;
  onHover: (item: MenuItem, element: HTMLElement) => void;
  onSelect: (item: MenuItem) => void;
}

function Entry({ entry, open, takesFocus, onOpen, onHover, onSelect }: EntryProps) {
  const isHovered = useRef(false);
  if (entry === "separator") return <hr className="menu-separator" />;
  if ("heading" in entry) return <div className="menu-label">{entry.heading}</div>;
  if ("custom" in entry) return entry.custom;
  const { label, hint, icon: Icon, toggle, checked } = entry;
  const hasSubmenu = Boolean(entry.submenu?.length);
  const role = toggle ? "menuitemcheckbox" : checked === undefined ? "menuitem" : "menuitemradio";
  const openWithKey = (event: ReactKeyboardEvent<HTMLElement>) => {
    if (!hasSubmenu || ![arrowTowards("end"), "Enter", " "].includes(event.key)) return;
    event.preventDefault();
    event.stopPropagation();
    onOpen(event.currentTarget);
  };
  // A pointer that rests where the menu opens enters an item too, but only a moving one chooses.
  const hover = (event: ReactMouseEvent<HTMLElement>) => {
    if (!isHovered.current) onHover(entry, event.currentTarget);
    isHovered.current = true;
  };
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: the role is one of the checkable ones whenever this is set
    <button
      type="button"
      className={["menu-item", entry.danger && "danger", open && "open"].filter(Boolean).join(" ")}
      role={role}
      data-autofocus={takesFocus || undefined}
      aria-checked={role === "menuitem" ? undefined : checked === true}
      aria-haspopup={hasSubmenu ? "menu" : undefined}
      aria-expanded={hasSubmenu ? open : undefined}
      disabled={entry.disabled}
      onMouseMove={hover}
      onMouseLeave={() => {
        isHovered.current = false;
      }}
      onKeyDown={openWithKey}
      onClick={(event) => (hasSubmenu ? onOpen(event.currentTarget) : onSelect(entry))}
    >
      {Icon && (
        <span className="menu-icon">
          <Icon size={18} aria-hidden />
        </span>
      )}
      <span className="menu-text">
        {label}
        {hint && <small>{hint}</small>}
      </span>
      {toggle && (
        <span className={checked ? "menu-check on" : "menu-check"}>{checked && <Check size={12} />}</span>
      )}
      {!toggle && checked && <Check size={16} aria-hidden />}
      {hasSubmenu && <ChevronRight className="turns" size={16} aria-hidden />}
    </button>
  );
}

/** A pointer event, or the part of it that tells where a menu opens. */
type PointerPlace = Pick<MouseEvent, "clientX" | "clientY">;

export interface MenuAnchor {
  anchor: HTMLElement | null;
  point: MenuPoint | null;
  open: (element: HTMLElement) => void;
  openAt: (element: HTMLElement, pointer: PointerPlace | null) => void;
  close: () => void;
}

/** Remembers what a menu hangs on while it is open. */
export function useMenuAnchor(): MenuAnchor {
  const [at, setAt] = useState<{ anchor: HTMLElement | null; point: MenuPoint | null }>({
    anchor: null,
    point: null,
  });
  const openAt = useCallback((anchor: HTMLElement, pointer: PointerPlace | null) => {
    setAt({ anchor, point: pointer && { x: pointer.clientX, y: pointer.clientY } });
  }, []);
  const open = useCallback((anchor: HTMLElement) => openAt(anchor, null), [openAt]);
  const close = useCallback(() => setAt({ anchor: null, point: null }), []);
  return { ...at, open, openAt, close };
}

interface AnchoredMenuProps {
  menu: Pick<MenuAnchor, "anchor" | "point" | "close">;
  label: string;
  entries: MenuGroup;
  align?: "start" | "end";
}

/** The menu that hangs on an anchor, while it does. Where nothing is offered, none opens. */
export function AnchoredMenu({ menu, label, entries, align }: AnchoredMenuProps) {
  const { anchor, point, close } = menu;
  const offered = offeredEntries(entries);
  const isInVain = anchor !== null && offered.length === 0;
  useEffect(() => {
    if (isInVain) close();
  }, [isInVain, close]);
  if (!anchor || isInVain) return null;
  return (
    <PopupMenu
      anchor={anchor}
      point={point}
      label={label}
      entries={offered}
      align={align}
      onClose={close}
      onDone={close}
    />
  );
}

/** A line stands only between two entries: groups may begin or end with one, and be empty. */
export function offeredEntries(group: MenuGroup): MenuEntry[] {
  const entries: MenuEntry[] = [];
  for (const entry of flatten(group)) {
    const isDouble = entry === "separator" && (entries.length === 0 || entries.at(-1) === "separator");
    if (!isDouble) entries.push(entry);
  }
  if (entries.at(-1) === "separator") entries.pop();
  return entries;
}

function flatten(group: MenuGroup): MenuEntry[] {
  return group.flatMap((part) => (isGroup(part) ? flatten(part) : part || []));
}

function isGroup(part: MenuGroup[number]): part is MenuGroup {
  return Array.isArray(part);
}

/** One entry for each value, of which one holds. */
export function menuChoices<Value>(
  values: readonly Value[],
  chosen: Value | null,
  labelOf: (value: Value) => string,
  choose: (value: Value) => void,
): MenuItem[] {
  return values.map((value) => ({
    label: labelOf(value),
    checked: value === chosen,
    onSelect: () => choose(value),
  }));
}

/** Opens a context menu on right click, long press, the menu key or Shift+F10, but leaves text fields their own. */
export function contextMenuHandlers(open: MenuAnchor["openAt"]) {
  // What an element opens (a dialog, the menu itself) lies elsewhere in the page, yet its events arrive here too.
  const isMeant = ({ currentTarget, target, defaultPrevented }: SyntheticEvent<HTMLElement>) =>
    !defaultPrevented &&
    target instanceof Node &&
    currentTarget.contains(target) &&
    !isEditableTarget(target);
  return {
    ...longPressHandlers(isMeant, open),
    onContextMenu: (event: ReactMouseEvent<HTMLElement>) => {
      if (!isMeant(event)) return;
      event.preventDefault();
      open(event.currentTarget, event);
    },
    onKeyDown: (event: ReactKeyboardEvent<HTMLElement>) => {
      const asked = event.key === "ContextMenu" || (event.key === "F10" && event.shiftKey);
      if (!asked || !isMeant(event)) return;
      event.preventDefault();
      open(event.currentTarget, null);
    },
  };
}
