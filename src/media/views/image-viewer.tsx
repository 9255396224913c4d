/** A picture in the viewer, as large as the user wants it: by buttons, keys, wheel, double click and two fingers. */
import { LoaderCircle, type LucideIcon, Maximize, MoveHorizontal, ZoomIn, ZoomOut } from "lucide-react";
import {
  type PointerEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { isEditableTarget } from "../../application/ui/keys/focus-stops";
import { useKeyDown } from "../../application/ui/use-key-down";
import {
  centreOf,
  clampScale,
  LARGEST,
  type Place,
  type Size,
  STEP,
  scaleOf,
  scrollTo,
  smallestScale,
  WHEEL_STEP,
  type Zoom,
} from "./zoom";
import "./image-viewer.css";

interface ImageViewerProps {
  url: string;
  name: string;
  retry: () => void;
}

export function ImageViewer({ url, name, retry }: ImageViewerProps) {
  // Stays null until the image has loaded. Until then the image is hidden, a spinner turns and
  // zooming does nothing, because its natural size isn't known.
  const [picture, setPicture] = useState<Size | null>(null);
  const [hasFailed, setFailed] = useState(false);
  const stage = useRef<HTMLDivElement>(null);
  const zoom = useZoom(stage, picture);
  const drag = useDrag(stage, zoom.isPannable);
  useZoomKeys(zoom);
  useZoomGestures(stage, zoom);

  if (hasFailed) {
    return (
      <div className="media-viewer-problem" role="alert">
        <p>This image couldn't be displayed.</p>
        <button type="button" className="button secondary" onClick={retry}>
          Try again
        </button>
        <p className="faint">You can also download the original from the toolbar.</p>
      </div>
    );
  }
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the buttons and keys do the same */}
      <div
        ref={stage}
        className={zoom.isPannable ? "image-viewer pannable" : "image-viewer"}
        onDoubleClick={() => zoom.change(zoom.zoom === "fit" ? 1 : "fit")}
        {...drag}
      >
        <img
          src={url}
          alt={name}
          draggable={false}
          hidden={!picture}
          style={
            picture ? { width: picture.width * zoom.scale, height: picture.height * zoom.scale } : undefined
          }
          onLoad={({ currentTarget: { naturalWidth: width, naturalHeight: height } }) =>
            setPicture({ width: Math.max(1, width), height: Math.max(1, height) })
          }
          onError={() => setFailed(true)}
        />
      </div>
      {picture ? (
        <ZoomButtons zoom={zoom} />
      ) : (
        <LoaderCircle className="forms-spinner media-viewer-spinner" size={32} aria-label="Decoding image" />
      )}
    </>
  );
}

/**
 * What the buttons, keys and gestures share, so that they all change the zoom by the same path and
 * within the same limits.
 */
interface Zooming {
  zoom: Zoom;
  scale: number;
  /** The picture is larger than the view. */
  isPannable: boolean;
  canShrink: boolean;
  canGrow: boolean;
  change: (zoom: Zoom) => void;
  /** Keeps the middle of the view in its place. */
  multiply: (by: number) => void;
}

/**
 * Stands in for a picture or a view that hasn't been measured. It is 1 by 1 and not 0 by 0, so
 * that dividing by a side stays possible.
 */
const NOWHERE: Size = { width: 1, height: 1 };

/**
 * Keeps the wish ("fit", "width" or a number) as state and works out the scale from it at each
 * render. A picture that is fitted therefore follows the window when its size changes, while a
 * number stays as it was chosen.
 */
function useZoom(stage: RefObject<HTMLDivElement | null>, loaded: Size | null): Zooming {
  const [zoom, setZoom] = useState<Zoom>("fit");
  const view = useSize(stage);
  const centre = useRef<Place | null>(null);
  const picture = loaded ?? NOWHERE;
  const scale = scaleOf(zoom, picture, view);

  // A number is held within the limits for this picture and view; a named zoom is kept as it is,
  // because its scale is worked out later. Before the picture has loaded the call is ignored.
  const change = (next: Zoom) => {
    const box = stage.current;
    if (!loaded || !box) return;
    const isOwn = typeof next === "number";
    // The middle has to be taken now, while the scroll position and the old scale still belong
    // together. The layout effect below puts it back with the new scale. A named zoom has no
    // middle to keep and starts at the top left.
    centre.current = isOwn
      ? centreOf({ left: box.scrollLeft, top: box.scrollTop }, picture, view, scale)
      : null;
    setZoom(isOwn ? clampScale(next, picture, view) : next);
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: the picture has its new size when the zoom has changed
  useLayoutEffect(() => {
    // Runs after the image has got its new size but before the browser paints, so the picture
    // doesn't jump. Scrolling any earlier would be cut short at the edges of the old size.
    stage.current?.scrollTo(
      centre.current ? scrollTo(centre.current, picture, view, scale) : { left: 0, top: 0 },
    );
  }, [zoom]);
  // One pixel of slack keeps rounding from making a fitted picture draggable: 800.4 pixels in a
  // view of 800 don't count as larger.
  return {
    zoom,
    scale,
    isPannable: picture.width * scale > view.width + 1 || picture.height * scale > view.height + 1,
    canShrink: scale > smallestScale(picture, view),
    canGrow: scale < LARGEST,
    change,
    // Starts from the scale on screen, also when the zoom is a name. From a fit of 0.4, doubling
    // asks for 0.8, and from then on the zoom is a number.
    multiply: (by) => change(scale * by),
  };
}

/**
 * Measures before the first paint and again whenever the element changes its size. The first
 * render still gets the 1 by 1 placeholder.
 */
function useSize(element: RefObject<HTMLElement | null>): Size {
  const [size, setSize] = useState(NOWHERE);
  useLayoutEffect(() => {
    const box = element.current;
    if (!box) return;
    // A collapsed element has a client size of 0, which is raised to 1 for the sake of later
    // divisions.
    const measure = () =>
      setSize({ width: Math.max(1, box.clientWidth), height: Math.max(1, box.clientHeight) });
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(box);
    return () => observer.disconnect();
  }, [element]);
  return size;
}

function useZoomKeys({ change, multiply }: Zooming): void {
  useKeyDown((event) => {
    const { key, ctrlKey, metaKey, altKey, target } = event;
    const isInMenu = target instanceof Element && target.closest(".menu") !== null;
    // Keys with Ctrl, Meta or Alt stay with the browser, as do those typed into a field; an open
    // menu keeps its own keys.
    if (event.defaultPrevented || ctrlKey || metaKey || altKey || isEditableTarget(target) || isInMenu)
      return;
    // On many keyboards plus is Shift and the equals key, so both count and Shift isn't needed.
    if (key === "+" || key === "=") multiply(STEP);
    else if (key === "-") multiply(1 / STEP);
    else if (key === "0") change("fit");
    else if (key === "1") change(1);
    else return;
    // Reached only by a key that was used here; the others have returned and keep their usual
    // effect.
    event.preventDefault();
  });
}

/** The wheel with Ctrl, and two fingers. React's own listeners couldn't keep the browser from zooming the page. */
function useZoomGestures(
  stage: RefObject<HTMLDivElement | null>,
  { scale, change, multiply }: Zooming,
): void {
  // The distance and the scale at the moment when two fingers were first seen. Null between
  // pinches.
  const pinch = useRef<{ distance: number; scale: number } | null>(null);
  // An effect event sees the scale of the latest render, though the listener that calls it is
  // attached just once. Without Ctrl or Meta the wheel goes on scrolling.
  const turnWheel = useEffectEvent((event: WheelEvent) => {
    if (!event.ctrlKey && !event.metaKey) return;
    event.preventDefault();
    multiply(event.deltaY < 0 ? WHEEL_STEP : 1 / WHEEL_STEP);
  });
  const moveFingers = useEffectEvent((event: TouchEvent) => {
    const [one, other] = event.touches;
    // Lifting a finger comes through here as well and ends the pinch, so that the next one
    // measures from its own start.
    if (!one || !other) {
      pinch.current = null;
      return;
    }
    event.preventDefault();
    const distance = Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY);
    pinch.current ??= { distance, scale };
    // Reckoned from the start of the pinch and not from the last move, so small errors don't add
    // up. Fingers that began 100 pixels apart at a scale of 0.5 and are now 150 apart give 0.75.
    change((pinch.current.scale * distance) / Math.max(1, pinch.current.distance));
  });
  useEffect(() => {
    const box = stage.current;
    if (!box) return;
    const listening = new AbortController();
    // A passive listener may not prevent the default, and the page would zoom along. The shared
    // signal takes off all three listeners in one go.
    const options = { passive: false, signal: listening.signal };
    box.addEventListener("wheel", (event) => turnWheel(event), options);
    box.addEventListener("touchmove", (event) => moveFingers(event), options);
    box.addEventListener("touchend", (event) => moveFingers(event), options);
    return () => listening.abort();
  }, [stage]);
}

/** The mouse takes hold of a picture that is larger than the view; fingers scroll it anyway. */
function useDrag(stage: RefObject<HTMLDivElement | null>, isPannable: boolean) {
  // Where the pointer and the scroll position were when the button went down. Null means that
  // nothing is held, and moves are ignored.
  const held = useRef<{ x: number; y: number; left: number; top: number } | null>(null);
  const release = () => {
    held.current = null;
  };
  return {
    onPointerDown: ({ pointerType, button, clientX: x, clientY: y, pointerId }: PointerEvent) => {
      const box = stage.current;
      if (!box || !isPannable || pointerType === "touch" || button !== 0) return;
      held.current = { x, y, left: box.scrollLeft, top: box.scrollTop };
      // With the capture, moves and the release still arrive when the pointer has left the stage.
      box.setPointerCapture(pointerId);
    },
    onPointerMove: ({ clientX, clientY }: PointerEvent) => {
      if (!held.current) return;
      const { x, y, left, top } = held.current;
      // The picture follows the hand, so scrolling goes the other way: 30 pixels to the right
      // lower the left scroll position by 30.
      stage.current?.scrollTo({ left: left - (clientX - x), top: top - (clientY - y) });
    },
    onPointerUp: release,
    onPointerCancel: release,
  };
}

/**
 * The level is rounded but never shown below 1%, so that a huge picture at a scale of 0.003
 * doesn't read 0%. Zooming in or out is disabled at its limit.
 */
function ZoomButtons({ zoom }: { zoom: Zooming }) {
  const { scale, canShrink, canGrow, change, multiply } = zoom;
  const button = (label: string, title: string, Icon: LucideIcon, onClick: () => void, disabled = false) => (
    <button
      type="button"
      className="icon-button"
      aria-label={label}
      title={title}
      disabled={disabled}
      onClick={onClick}
    >
      <Icon size={18} aria-hidden />
    </button>
  );
  return (
    <div className="media-viewer-controls">
      {button("Zoom out", "Zoom out (−)", ZoomOut, () => multiply(1 / STEP), !canShrink)}
      <output className="image-viewer-level">{Math.max(1, Math.round(scale * 100))}%</output>
      {button("Zoom in", "Zoom in (+)", ZoomIn, () => multiply(STEP), !canGrow)}
      {button("Fit image", "Fit image (0)", Maximize, () => change("fit"))}
      {button("Fit image width", "Fit width · scroll to read long images", MoveHorizontal, () =>
        change("width"),
      )}
      <button
        type="button"
        className="icon-button image-viewer-actual"
        aria-label="Actual image size"
        title="Actual size (1)"
        onClick={() => change(1)}
      >
        1:1
      </button>
    </div>
  );
}
