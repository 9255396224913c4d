/** How a menu behaves: where it stands, what its keys do, when it goes, and where the focus is after that. */
import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useState } from "react";
import { onRouteChange } from "../../navigation/routes";
import { openMenus, rememberFocus } from "../keys/focus";
import { isEditableTarget } from "../keys/focus-stops";
import { createSpelling, rowSpelled } from "../lists/row-steps";
import { useKeyDown } from "../use-key-down";
import { isRightToLeft, PHONE_LAYOUT_QUERY } from "../viewport";
import { type MenuPoint, placeMenu } from "./place-menu";

/**
 * The menu is measured while hidden, then placed. The first item takes the focus once it can be seen, or the menu itself
 * where nothing can be chosen: it closes by keys only from within.
 */
export function usePosition(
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
export function arrowTowards(side: "start" | "end"): "ArrowLeft" | "ArrowRight" {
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

export function useMenuKeys(
  menu: RefObject<HTMLDivElement | null>,
  anchor: HTMLElement,
  beside: boolean,
  isPhone: boolean,
  onClose: () => void,
  onDone: () => void,
): void {
  const [spell] = useState(createSpelling);
  useKeyDown((event) => {
    const element = menu.current;
    if (!element?.contains(document.activeElement)) return;
    const items = menuItems(element);
    const index = document.activeElement instanceof HTMLElement ? items.indexOf(document.activeElement) : -1;
    const leavesSubmenu = beside && event.key === arrowTowards("start") && !isEditableTarget(event.target);
    if (event.key === "Escape" || leavesSubmenu) {
      event.preventDefault();
      onClose();
      if (beside) anchor.focus();
    } else if (event.key === "Tab") {
      if (!isPhone) onDone();
    } else {
      const next = itemAfterKey(event, items, index, spell);
      if (!next) return;
      event.preventDefault();
      next.focus();
    }
  });
}

function itemAfterKey(
  { key, target, altKey, ctrlKey, metaKey }: KeyboardEvent,
  items: readonly HTMLElement[],
  index: number,
  spell: (letter: string) => string,
): HTMLElement | undefined {
  if (key === "ArrowDown") return items[(index + 1) % items.length];
  if (key === "ArrowUp") return items.at(index <= 0 ? -1 : index - 1);
  if (isEditableTarget(target) || altKey || ctrlKey || metaKey) return undefined;
  if (key === "Home") return items[0];
  if (key === "End") return items.at(-1);
  if ([...key].length !== 1) return undefined;
  const letters = spell(key).trimStart();
  // A space before any letter presses the entry.
  if (!letters) return undefined;
  const names = items.map((item) => item.ariaLabel ?? item.textContent);
  return items[rowSpelled(names, index, letters) ?? -1];
}

/**
 * A top-level menu ends its chain when the place changes, the window does, or the pointer goes elsewhere. It waits for the
 * mouse event, which a finger's tap brings last: gone at the first touch, the scrim would let the tap through.
 */
export function useChainEnd(
  anchor: HTMLElement,
  beside: boolean,
  isPhone: boolean,
  onDone: () => void,
): void {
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
 * When the menus are gone, the focus is where they hung, or in the text field that had it. A dialog that a choice opens finds
 * it there, and gives it back there in its turn; so does one that opens by itself or by a shortcut, and takes the menus'
 * place. From a submenu that closes alone, the focus goes back to its item.
 */
export function useAnchorFocus(
  menu: RefObject<HTMLDivElement | null>,
  beside: boolean,
  onDone: () => void,
): void {
  const done = useEffectEvent(onDone);
  useLayoutEffect(() => {
    const element = menu.current;
    const goBack = rememberFocus(element);
    const giveWay = () => {
      goBack();
      done();
    };
    if (!beside) openMenus.add(giveWay);
    return () => {
      openMenus.delete(giveWay);
      const focused = document.activeElement;
      if (beside ? element?.contains(focused) : focused?.closest(".menu")) goBack();
    };
  }, [menu, beside]);
}
