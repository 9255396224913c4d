/** The menu of buttons, context menus and nested submenus. */
import { Check, ChevronLeft, ChevronRight, X } from "lucide-react";
import {
  type CSSProperties,
  type KeyboardEvent as ReactKeyboardEvent,
  type MouseEvent as ReactMouseEvent,
  type ReactNode,
  type RefObject,
  type SyntheticEvent,
  useCallback,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import { onRouteChange } from "../navigation/routes";
import { FOCUSABLE_SELECTOR, isEditableTarget, openMenus, useFocusTrap } from "./focus";
import { longPressHandlers } from "./long-press";
import { type MenuPoint, placeMenu } from "./place-menu";
import { isRightToLeft, PHONE_LAYOUT_QUERY } from "./viewport";
import "./menu.css";

export interface MenuItem {
  label: string;
  hint?: string;
  icon?: ReactNode;
  className?: string;
  danger?: boolean;
  disabled?: boolean;
  /** A check box: choosing it leaves the menu open. */
  toggle?: boolean;
  checked?: boolean;
  onSelect?: () => void;
  submenu?: MenuEntry[];
}

export type MenuEntry = "separator" | { heading: string } | { custom: ReactNode } | MenuItem;

interface PopupMenuProps {
  anchor: HTMLElement;
  entries: MenuEntry[];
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
  useFocusReturn(menu, anchor, beside);
  useGivingWay(anchor, beside, onDone);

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
    if (!item.toggle) onDone();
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
            // biome-ignore lint/suspicious/noArrayIndexKey: the entries of an open menu keep their places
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
  const { label, hint, icon, toggle, checked } = entry;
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
      className={["menu-item", entry.className, entry.danger && "danger", open && "open"]
        .filter(Boolean)
        .join(" ")}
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
      {icon && <span className="menu-icon">{icon}</span>}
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

/**
 * The menu is measured while hidden, then placed. The first item takes the focus once it can be seen, or the menu itself
 * where nothing can be chosen: it closes by keys only from within.
 */
function usePosition(
  menu: RefObject<HTMLDivElement | null>,
  anchor: HTMLElement,
  align: "start" | "end",
  point: MenuPoint | null,
  beside: boolean,
) {
  const [position, setPosition] = useState<{ top: number; left: number }>();
  const place = useEffectEvent(() => {
    if (menu.current) setPosition(placeMenu(anchor, menu.current, align, point, beside));
  });
  useLayoutEffect(() => {
    place();
    const onChange = () => place();
    window.visualViewport?.addEventListener("resize", onChange);
    window.visualViewport?.addEventListener("scroll", onChange);
    return () => {
      window.visualViewport?.removeEventListener("resize", onChange);
      window.visualViewport?.removeEventListener("scroll", onChange);
    };
  }, []);
  const isPlaced = position !== undefined;
  useEffect(() => {
    if (isPlaced && menu.current && !menu.current.contains(document.activeElement))
      (menuItems(menu.current)[0] ?? menu.current).focus();
  }, [isPlaced, menu]);
  return position;
}

/** Submenus open towards the end of the line and close towards its start. */
function arrowTowards(side: "start" | "end"): "ArrowLeft" | "ArrowRight" {
  return (side === "start") === isRightToLeft() ? "ArrowRight" : "ArrowLeft";
}

function menuItems(menu: HTMLElement): HTMLElement[] {
  return [...menu.children].filter(
    (child): child is HTMLElement =>
      child instanceof HTMLElement &&
      (child.getAttribute("role") ?? "").startsWith("menuitem") &&
      !child.matches(":disabled"),
  );
}

function useMenuKeys(
  menu: RefObject<HTMLDivElement | null>,
  anchor: HTMLElement,
  beside: boolean,
  isPhone: boolean,
  onClose: () => void,
  onDone: () => void,
): void {
  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    const element = menu.current;
    if (event.isComposing || !element?.contains(document.activeElement)) return;
    const items = menuItems(element);
    const index = document.activeElement instanceof HTMLElement ? items.indexOf(document.activeElement) : -1;
    const leavesSubmenu = beside && event.key === arrowTowards("start") && !isEditableTarget(event.target);
    if (event.key === "Escape" || leavesSubmenu) {
      event.preventDefault();
      onClose();
      anchor.focus();
    } else if (event.key === "ArrowDown") {
      event.preventDefault();
      items[(index + 1) % items.length]?.focus();
    } else if (event.key === "ArrowUp") {
      event.preventDefault();
      items.at(index <= 0 ? -1 : index - 1)?.focus();
    } else if (event.key === "Tab" && !isPhone) {
      onDone();
    }
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => handleKey(event);
    document.addEventListener("keydown", listener);
    return () => document.removeEventListener("keydown", listener);
  }, []);
}

/**
 * A top-level menu ends its chain when the place changes, the window does, or the pointer goes elsewhere. It waits for the
 * mouse event, which a finger's tap brings last: gone at the first touch, the scrim would let the tap through.
 */
function useChainEnd(anchor: HTMLElement, beside: boolean, isPhone: boolean, onDone: () => void): void {
  const done = useEffectEvent(onDone);
  useEffect(() => {
    if (beside) return;
    const onResize = () => {
      // The on-screen keyboard of a phone resizes the window under an open menu.
      if (!isPhone || !window.matchMedia(PHONE_LAYOUT_QUERY).matches) done();
    };
    const onPress = (event: MouseEvent) => {
      const target = event.target instanceof Element ? event.target : null;
      if (!target?.closest(".menu") && !anchor.contains(target)) done();
    };
    const stopWatching = onRouteChange(() => done());
    window.addEventListener("resize", onResize);
    document.addEventListener("mousedown", onPress);
    return () => {
      stopWatching();
      window.removeEventListener("resize", onResize);
      document.removeEventListener("mousedown", onPress);
    };
  }, [anchor, beside, isPhone]);
}

/**
 * When the menus are gone, the focus is where they hung. A dialog that a choice opens finds it there, and gives it back
 * there in its turn. From a submenu that closes alone, the focus goes back to its item.
 */
function useFocusReturn(menu: RefObject<HTMLDivElement | null>, anchor: HTMLElement, beside: boolean): void {
  useLayoutEffect(() => {
    const element = menu.current;
    return () => {
      const focused = document.activeElement;
      const isLost = beside ? element?.contains(focused) : focused?.closest(".menu");
      if (!isLost) return;
      focusPlace(anchor);
      // What was chosen may move the row, and then it loses the focus again.
      queueMicrotask(() => document.activeElement === document.body && focusPlace(anchor));
    };
  }, [menu, anchor, beside]);
}

/** A dialog that opens by itself or by a shortcut takes the menu's place, and finds the focus where the menu hung. */
function useGivingWay(anchor: HTMLElement, beside: boolean, onDone: () => void): void {
  const done = useEffectEvent(onDone);
  useLayoutEffect(() => {
    if (beside) return;
    const giveWay = () => {
      focusPlace(anchor);
      done();
    };
    openMenus.add(giveWay);
    return () => {
      openMenus.delete(giveWay);
    };
  }, [anchor, beside]);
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

/** A row takes no focus itself, but its link does. */
function focusPlace(anchor: HTMLElement): void {
  const place = anchor.matches(`${FOCUSABLE_SELECTOR}, [tabindex]`)
    ? anchor
    : anchor.querySelector<HTMLElement>(FOCUSABLE_SELECTOR);
  place?.focus({ preventScroll: true });
}
