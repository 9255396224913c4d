/** Lets the user move the small call window with the pointer or the arrow keys. It never leaves what can be seen. */
import {
  type CSSProperties,
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { visibleViewportRect } from "../../application/ui/viewport";
import {
  clampMiniCallPosition,
  loadMiniCallPosition,
  type MiniCallPosition,
  nudgeMiniCallPosition,
  saveMiniCallPosition,
} from "./mini-call-position";

/** How the pointer holds the window: where in it, and where it has moved it to. */
interface Grip extends MiniCallPosition {
  pointerId: number;
  place: MiniCallPosition | null;
}

/** The style is missing while the window stands in its usual place. */
export function useMovableWindow(frame: RefObject<HTMLElement | null>) {
  const [position, setPosition] = useState<MiniCallPosition | null>(null);
  const grip = useRef<Grip | null>(null);

  const moveTo = (wanted: MiniCallPosition): MiniCallPosition => {
    const { offsetWidth = 0, offsetHeight = 0 } = frame.current ?? {};
    const place = clampMiniCallPosition(
      wanted,
      { width: offsetWidth, height: offsetHeight },
      visibleViewportRect(),
    );
    setPosition(place);
    return place;
  };
  const keepInside = useEffectEvent((place: MiniCallPosition | null) => {
    if (place) moveTo(place);
  });
  const keepCurrentInside = useEffectEvent(() => keepInside(position));
  useLayoutEffect(() => {
    keepInside(loadMiniCallPosition());
    const listening = new AbortController();
    const { signal } = listening;
    const onChange = () => keepCurrentInside();
    window.addEventListener("resize", onChange, { signal });
    window.visualViewport?.addEventListener("resize", onChange, { signal });
    window.visualViewport?.addEventListener("scroll", onChange, { signal });
    return () => listening.abort();
  }, []);

  /** From the upper left of what can be seen. */
  const currentPlace = (): MiniCallPosition => {
    const { left = 0, top = 0 } = frame.current?.getBoundingClientRect() ?? {};
    const area = visibleViewportRect();
    return { x: left - area.left, y: top - area.top };
  };
  const endDrag = ({ pointerId }: PointerEvent) => {
    if (grip.current?.pointerId !== pointerId) return;
    const { place } = grip.current;
    grip.current = null;
    if (place) saveMiniCallPosition(place);
  };
  return {
    style: position ? placeOnPage(position) : undefined,
    nudge(event: KeyboardEvent) {
      const wanted = nudgeMiniCallPosition(currentPlace(), event.key, event.shiftKey);
      if (!wanted) return;
      event.preventDefault();
      saveMiniCallPosition(moveTo(wanted));
    },
    dragging: {
      onPointerDown(event: PointerEvent) {
        if (event.button !== 0 || !event.isPrimary) return;
        const { x, y } = currentPlace();
        grip.current = {
          pointerId: event.pointerId,
          x: event.clientX - x,
          y: event.clientY - y,
          place: null,
        };
        event.currentTarget.setPointerCapture(event.pointerId);
      },
      onPointerMove({ pointerId, clientX, clientY }: PointerEvent) {
        const held = grip.current;
        if (held?.pointerId === pointerId) {
          held.place = moveTo({ x: clientX - held.x, y: clientY - held.y });
        }
      },
      onPointerUp: endDrag,
      onPointerCancel: endDrag,
    },
  };
}

function placeOnPage({ x, y }: MiniCallPosition): CSSProperties {
  const area = visibleViewportRect();
  return { "--left": `${area.left + x}px`, "--top": `${area.top + y}px` } as CSSProperties;
}
