/** Which part of the window can be seen: an on-screen keyboard or a zoom hides some of it. */

export const PHONE_LAYOUT_QUERY =
  "(max-width: 640px), (max-width: 960px) and (max-height: 500px) and (pointer: coarse)";

/** Elsewhere the focus in a text field opens a keyboard over half of the screen. */
export const hasMouse = () => window.matchMedia("(hover: hover) and (pointer: fine)").matches;

/** Beyond this scale the user has zoomed in on purpose, and the layout stays as it is. */
const LARGEST_UNZOOMED_SCALE = 1.01;

export interface VisibleArea {
  top: number;
  left: number;
  width: number;
  height: number;
  right: number;
  bottom: number;
}

export function visibleViewportRect(): VisibleArea {
  const viewport = window.visualViewport;
  const usable = viewport && viewport.scale <= LARGEST_UNZOOMED_SCALE;
  const top = usable ? viewport.offsetTop : 0;
  const left = usable ? viewport.offsetLeft : 0;
  const width = usable ? viewport.width : window.innerWidth;
  const height = usable ? viewport.height : window.innerHeight;
  return { top, left, width, height, right: left + width, bottom: top + height };
}

/** Whether the page runs from right to left, so that what opens beside something opens on its other side. */
export function isRightToLeft(): boolean {
  return document.documentElement.dir === "rtl";
}

/** Keeps `--app-height` and `--app-top` in step with the visible part of the window, until it is stopped. */
export function trackVisualViewport(target: Window): () => void {
  const viewport = target.visualViewport;
  if (!viewport) return () => {};
  const { style } = target.document.documentElement;
  let frame = 0;
  const update = () => {
    frame = 0;
    if (viewport.scale > LARGEST_UNZOOMED_SCALE) return;
    style.setProperty("--app-height", `${Math.round(viewport.height)}px`);
    style.setProperty("--app-top", `${Math.round(viewport.offsetTop)}px`);
  };
  const requestUpdate = () => {
    frame ||= target.requestAnimationFrame(update);
  };
  const sources: [EventTarget, string][] = [
    [viewport, "resize"],
    [viewport, "scroll"],
    [target, "resize"],
    [target, "pageshow"],
  ];
  update();
  for (const [source, type] of sources) source.addEventListener(type, requestUpdate);
  return () => {
    for (const [source, type] of sources) source.removeEventListener(type, requestUpdate);
    target.cancelAnimationFrame(frame);
    style.removeProperty("--app-height");
    style.removeProperty("--app-top");
  };
}
