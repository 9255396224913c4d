/**
 * Moving the items of a list by hand, with mouse, pen and touch. What can be moved carries `data-drag` (its id), and
 * may carry `data-drag-kind`, `data-drag-group` (what holds it) and `data-drag-into`: "true", or the kinds that may
 * be dropped into it. A part with `data-no-drag` starts no drag.
 */
import { type RefObject, useEffect, useEffectEvent } from "react";
import "./drag-reorder.css";

const MOUSE_THRESHOLD = 6;
const TOUCH_HOLD_MS = 380;
const TOUCH_SLACK = 10;
const EDGE = 40;
const SCROLL_STEP = 12;
const SCROLL_EVERY_MS = 16;
const INTO_FROM = 0.3;
const INTO_TO = 0.7;
const PULSE_MS = 8;

export type DropPlace = "before" | "after" | "into";

export interface DragItem {
  id: string;
  kind: string;
  group: string | null;
}

type OnDrop = (source: DragItem, target: DragItem, place: DropPlace) => void;

export function useDragReorder(
  container: RefObject<HTMLElement | null>,
  onDrop: OnDrop,
  enabled = true,
): void {
  const drop = useEffectEvent(onDrop);
  useEffect(() => {
    const element = container.current;
    if (!element || !enabled) return;
    const reorder = new DragReorder(element, (...dropped) => drop(...dropped));
    return () => reorder.stop();
  }, [container, enabled]);
}

interface Press {
  source: HTMLElement;
  pointerId: number;
  isTouch: boolean;
  start: { x: number; y: number };
  last: { x: number; y: number };
  hold?: ReturnType<typeof setTimeout>;
}

interface Drag {
  ghost: HTMLElement;
  scroller: HTMLElement;
  scrolling: ReturnType<typeof setInterval>;
  target: HTMLElement | null;
  place: DropPlace;
}

class DragReorder {
  private press: Press | null = null;
  private drag: Drag | null = null;
  private swallowsClick = false;
  private readonly life = new AbortController();

  constructor(
    private readonly container: HTMLElement,
    private readonly onDrop: OnDrop,
  ) {
    const { signal } = this.life;
    const whileDragging = (event: Event) => {
      if (this.drag) event.preventDefault();
    };
    container.addEventListener("pointerdown", this.begin, { signal });
    container.addEventListener("click", this.swallowClick, { signal, capture: true });
    // The browser would make a press of the mouse out of it, which closes the menu that has just opened.
    container.addEventListener("touchend", this.swallowClick, { signal, passive: false });
    // Links and pictures would begin a drag of the browser's own, which ends this one.
    container.addEventListener("dragstart", (event) => this.press && event.preventDefault(), { signal });
    container.addEventListener("touchmove", whileDragging, { signal, passive: false });
    window.addEventListener("contextmenu", whileDragging, { signal, capture: true });
    window.addEventListener("pointermove", this.move, { signal });
    window.addEventListener("pointerup", this.release, { signal });
    window.addEventListener("pointercancel", this.cancel, { signal });
    window.addEventListener("keydown", this.escape, { signal, capture: true });
  }

  stop(): void {
    this.life.abort();
    this.end();
  }

  private readonly begin = (event: PointerEvent) => {
    if (this.press || event.button !== 0 || !(event.target instanceof Element)) return;
    const source = event.target.closest<HTMLElement>("[data-drag]");
    const held = event.target.closest("[data-no-drag]");
    if (!source || !this.container.contains(source) || (held && source.contains(held))) return;
    const start = { x: event.clientX, y: event.clientY };
    const isTouch = event.pointerType !== "mouse";
    this.press = { source, pointerId: event.pointerId, isTouch, start, last: start };
    if (isTouch) this.press.hold = setTimeout(this.startDrag, TOUCH_HOLD_MS);
  };

  private readonly move = (event: PointerEvent) => {
    const { press } = this;
    // When another window opens or goes, the system tells once more where the pointer is: that is nobody's drag.
    if (press?.pointerId !== event.pointerId || event.buttons === 0) return;
    press.last = { x: event.clientX, y: event.clientY };
    const way = Math.hypot(press.last.x - press.start.x, press.last.y - press.start.y);
    if (!this.drag && press.isTouch) {
      if (way > TOUCH_SLACK) this.end();
      return;
    }
    if (!this.drag && way >= MOUSE_THRESHOLD) this.startDrag();
    this.update();
  };

  private readonly startDrag = () => {
    const { press, container } = this;
    if (!press) return;
    const { source } = press;
    // A finger that goes on resting would otherwise open the item's menu under the drag.
    if (press.isTouch) source.dispatchEvent(new PointerEvent("pointercancel", { bubbles: true }));
    const { width, height } = source.getBoundingClientRect();
    const ghost = source.cloneNode(true) as HTMLElement;
    ghost.removeAttribute("id");
    ghost.classList.add("drag-ghost");
    // The item's own class may place it, too.
    Object.assign(ghost.style, { position: "fixed", width: `${width}px`, height: `${height}px` });
    source.classList.add("drag-source");
    container.classList.add("drag-active");
    document.body.append(ghost);
    navigator.vibrate?.(PULSE_MS);
    const isScroller = container.classList.contains("scroll") || container.classList.contains("rail");
    const scroller = isScroller ? container : (container.closest<HTMLElement>(".scroll") ?? container);
    const scrolling = setInterval(this.scroll, SCROLL_EVERY_MS);
    this.drag = { ghost, scroller, scrolling, target: null, place: "after" };
    this.update();
  };

  private readonly scroll = () => {
    if (!this.drag || !this.press) return;
    const { scroller } = this.drag;
    const { top, bottom } = scroller.getBoundingClientRect();
    const { y } = this.press.last;
    if (y < top + EDGE) scroller.scrollTop -= SCROLL_STEP;
    else if (y > bottom - EDGE) scroller.scrollTop += SCROLL_STEP;
    else return;
    this.update();
  };

  private update(): void {
    const { drag, press } = this;
    if (!drag || !press) return;
    const { x, y } = press.last;
    drag.ghost.style.transform = `translate(${x}px, ${y}px) translate(-50%, -50%)`;
    const under = document.elementFromPoint(x, y)?.closest<HTMLElement>("[data-drag]") ?? null;
    const target = under && under !== press.source && this.container.contains(under) ? under : null;
    const place = target ? placeWithin(target, press.source, y) : drag.place;
    if (target === drag.target && place === drag.place) return;
    this.unmark();
    drag.target = target;
    drag.place = place;
    target?.classList.add(`drag-${place}`);
  }

  private unmark(): void {
    this.drag?.target?.classList.remove("drag-before", "drag-after", "drag-into");
  }

  private readonly release = (event: PointerEvent) => {
    const { press, drag } = this;
    if (press?.pointerId !== event.pointerId) return;
    this.end();
    if (!drag) return;
    this.swallowsClick = true;
    this.letClicksPass();
    const { source, isTouch, start, last } = press;
    const { x: clientX, y: clientY } = last;
    // Held in one place: that asks for the item's menu.
    if (isTouch && Math.hypot(clientX - start.x, clientY - start.y) < TOUCH_SLACK) {
      source.dispatchEvent(
        new MouseEvent("contextmenu", { bubbles: true, cancelable: true, clientX, clientY }),
      );
      return;
    }
    if (drag.target) this.onDrop(describeItem(source), describeItem(drag.target), drag.place);
  };

  private readonly cancel = ({ pointerId }: PointerEvent) => {
    if (this.press?.pointerId === pointerId) this.end();
  };

  private readonly escape = (event: KeyboardEvent) => {
    if (!this.drag || event.key !== "Escape") return;
    event.stopPropagation();
    this.end();
    // The button is still down, and letting go of it would click on what lies there.
    this.swallowsClick = true;
    window.addEventListener("pointerup", this.letClicksPass, { signal: this.life.signal, once: true });
  };

  /** From the next task on: the click of the button that was let go comes before it. */
  private readonly letClicksPass = () => {
    setTimeout(() => {
      this.swallowsClick = false;
    });
  };

  private readonly swallowClick = (event: Event) => {
    if (!this.swallowsClick) return;
    event.preventDefault();
    event.stopPropagation();
  };

  private end(): void {
    clearTimeout(this.press?.hold);
    clearInterval(this.drag?.scrolling);
    this.unmark();
    this.drag?.ghost.remove();
    this.press?.source.classList.remove("drag-source");
    this.container.classList.remove("drag-active");
    this.press = null;
    this.drag = null;
  }
}

function describeItem({ dataset }: HTMLElement): DragItem {
  return { id: dataset.drag ?? "", kind: dataset.dragKind ?? "", group: dataset.dragGroup ?? null };
}

function placeWithin(target: HTMLElement, source: HTMLElement, y: number): DropPlace {
  const { top, height } = target.getBoundingClientRect();
  const share = (y - top) / height;
  if (share > INTO_FROM && share < INTO_TO && accepts(target, source.dataset.dragKind ?? "")) return "into";
  return share < 0.5 ? "before" : "after";
}

function accepts({ dataset: { dragInto } }: HTMLElement, kind: string): boolean {
  if (!dragInto) return false;
  return dragInto === "true" ? kind !== "folder" : dragInto.split(" ").includes(kind);
}
