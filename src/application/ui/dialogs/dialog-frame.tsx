/** What every modal dialog looks like, and how the mouse and the keys leave it. */
import {
  type CSSProperties,
  type MouseEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import { Translated } from "../../../i18n/one-language";
import { onRouteChange } from "../../navigation/routes";
import { dialogFocusStack, openMenus, useFocusTrap } from "../keys/focus";
import { isRightToLeft } from "../viewport";
import { CloseButton, LeaveDialog } from "./leaving-dialogs";
import "./dialog.css";

/** Narrower windows have no room beside a point. */
const NEAR_PLACEMENT_MIN_WIDTH = 961;
const NEAR_PLACEMENT_GAP = 12;

interface Point {
  x: number;
  y: number;
}

export interface DialogFrameProps {
  title: string;
  onClose: () => void;
  /** The way out for the person, where something comes before it. */
  onLeave?: () => void;
  /** The place below has changed, which closes the dialog unless this says otherwise. */
  onMove?: () => void;
  children: ReactNode;
  footer?: ReactNode;
  wide?: boolean;
  width?: string | number;
  /** Takes the place of the head with title and close button. */
  header?: ReactNode;
  subtitle?: ReactNode;
  className?: string;
  /** CSS custom properties for the dialog. */
  vars?: Record<`--${string}`, string>;
  /** Opens the dialog beside this point where the window has room. */
  near?: Point;
  /** The app may go to another place below it, such as into what the dialog is just making. */
  staysOnMoves?: boolean;
  /** All that it says itself speaks the user's language, and so does what it shares with others. */
  isTranslated?: boolean;
  element?: RefObject<HTMLDivElement | null>;
}

export function DialogFrame(props: DialogFrameProps) {
  const { title, onClose, onLeave = onClose, onMove = onClose, near, staysOnMoves = false } = props;
  const own = useRef<HTMLDivElement>(null);
  const dialog = props.element ?? own;
  const [isNear] = useState(() => near !== undefined && window.innerWidth >= NEAR_PLACEMENT_MIN_WIDTH);
  const position = useNearPosition(dialog, isNear ? near : undefined);
  useLayoutEffect(() => {
    for (const close of [...openMenus]) close();
  }, []);
  useFocusTrap(dialog, true);
  useEscape(dialog, onLeave);
  useMoves(staysOnMoves ? null : onMove);

  const closeFromScrim = (event: MouseEvent) => {
    if (event.target === event.currentTarget) onLeave();
  };
  const style: CSSProperties = {
    width: props.width ?? (props.wide ? "min(680px, 100%)" : undefined),
    ...props.vars,
    ...(isNear && { position: "fixed", ...position }),
  };
  const classes = ["dialog", props.className, isNear && "dialog-near"].filter(Boolean).join(" ");
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the scrim only adds a way out; Escape and the button are the others
    <div className={isNear ? "scrim scrim-clear" : "scrim"} onMouseDown={closeFromScrim}>
      <Translated value={props.isTranslated ?? false}>
        <LeaveDialog value={onLeave}>
          <div
            ref={dialog}
            className={classes}
            style={style}
            role="dialog"
            aria-modal
            tabIndex={-1}
            aria-label={title}
          >
            {props.header ?? (
              <div className="dialog-head">
                <div>
                  <h2>{title}</h2>
                  {props.subtitle && <p className="dialog-sub">{props.subtitle}</p>}
                </div>
                <CloseButton />
              </div>
            )}
            <div className="dialog-body">{props.children}</div>
            {props.footer && <div className="dialog-foot">{props.footer}</div>}
          </div>
        </LeaveDialog>
      </Translated>
    </div>,
    document.body,
  );
}

/**
 * Before the point, or after it where the language runs from right to left. The dialog is placed before it is painted,
 * and again when it grows with what it loads.
 */
function useNearPosition(dialog: { current: HTMLElement | null }, near: Point | undefined) {
  const [position, setPosition] = useState<{ top: number; insetInlineStart: number }>();
  const x = near?.x;
  const y = near?.y;
  useLayoutEffect(() => {
    const element = dialog.current;
    if (!element || x === undefined || y === undefined) return;
    const place = () => {
      const { innerWidth, innerHeight } = window;
      // Not the box on the screen, which the opening animation scales.
      const { offsetWidth, offsetHeight } = element;
      const fromStart = isRightToLeft() ? innerWidth - x : x;
      const start = Math.min(fromStart - offsetWidth - NEAR_PLACEMENT_GAP, innerWidth - offsetWidth - 8);
      const below = Number.parseInt(getComputedStyle(element).getPropertyValue("--room-below-dialogs"), 10);
      const top = Math.min(y - 24, innerHeight - offsetHeight - 8 - (below || 0));
      setPosition({ insetInlineStart: Math.max(8, start), top: Math.max(8, top) });
    };
    place();
    const observer = new ResizeObserver(place);
    observer.observe(element);
    window.addEventListener("resize", place);
    return () => {
      observer.disconnect();
      window.removeEventListener("resize", place);
    };
  }, [dialog, x, y]);
  return position;
}

/** The key closes the upper dialog only, and an open menu takes it first. */
function useEscape(dialog: { current: HTMLElement | null }, onLeave: () => void): void {
  const leave = useEffectEvent(onLeave);
  useEffect(() => {
    const leaveOnEscape = (event: KeyboardEvent) => {
      // From an option, the key closes the open list of a choice.
      const isTaken = event.defaultPrevented || event.target instanceof HTMLOptionElement;
      if (event.key !== "Escape" || isTaken) return;
      if (dialogFocusStack.at(-1) !== dialog.current || document.querySelector(".menu")) return;
      // The dialog below becomes the upper one at once; the same key must not close it as well.
      event.preventDefault();
      leave();
    };
    document.addEventListener("keydown", leaveOnEscape);
    return () => document.removeEventListener("keydown", leaveOnEscape);
  }, [dialog]);
}

/** Leaving the place closes the dialog, too. */
function useMoves(onMove: (() => void) | null): void {
  const move = useEffectEvent(() => onMove?.());
  useEffect(() => onRouteChange(() => move()), []);
}
