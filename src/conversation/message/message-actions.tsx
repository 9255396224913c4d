/**
 * What people do to the messages of a timeline, by pointer, key and touch: one place that listens for all rows, so that
 * a row costs no more than what it shows. The tools stand in the rows that are pointed at or have the focus.
 */
import {
  type FocusEvent,
  type KeyboardEvent,
  type MouseEvent,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useMemo,
  useRef,
  useState,
} from "react";
import { createPortal } from "react-dom";
import { react } from "../../application/engine/messages/own-changes";
import type { LocalMessage } from "../../application/messages/local-message";
import { getPreferences } from "../../application/preferences/prefs";
import { useEngine } from "../../application/state/engine-context";
import { isEditableTarget } from "../../application/ui/keys/focus-stops";
import { detectContextTarget } from "../message-menu/context-target";
import type { MenuRequest } from "../message-menu/message-menu";
import { MessageOverlays, useMessageOverlays } from "./message-overlays";
import { type MessagePlace, MessagePlaceProvider } from "./message-place";
import { MessageTools } from "./message-tools";
import { isAnswerable, isTextMessage } from "./text-message";
import { useLongPress } from "./use-long-press";
import { type RowGestures, useRowGestures } from "./use-row-gestures";

interface MessageActionsProps {
  place: Omit<MessagePlace, "pickReaction">;
  /** The newest record of a message that is shown. */
  find: (messageId: string) => LocalMessage | undefined;
  /** The message that is being rewritten keeps its keys and clicks for itself. */
  editing: string | null;
  children: ReactNode;
}

export function MessageActions({ place, find, editing, children }: MessageActionsProps) {
  const engine = useEngine();
  const content = useRef<HTMLDivElement>(null);
  const overlays = useMessageOverlays();
  const { menu, setMenu, picker, pickReaction, openDialog } = overlays;
  const { rights, reply } = place;

  /** Dialogs that a row opens lie elsewhere in the page, yet their events arrive here too. */
  const rowAt = (target: EventTarget | null): HTMLElement | null => {
    if (!(target instanceof Element) || !content.current?.contains(target)) return null;
    return target.closest<HTMLElement>(".message-row");
  };
  const messageOf = (row: HTMLElement) => find(row.id.slice("msg-".length));
  const isIdle = (message: LocalMessage | undefined): message is LocalMessage =>
    message !== undefined && message.id !== editing;
  const isText = (message: LocalMessage | undefined): message is LocalMessage =>
    isIdle(message) && isTextMessage(message);

  const openMenu = (pressed: Element, point: MenuRequest["point"]) => {
    const row = rowAt(pressed);
    const message = row ? messageOf(row) : undefined;
    if (!row || !isIdle(message) || message.kind === "call") return;
    const target = detectContextTarget(pressed);
    setMenu({ message, row, request: { anchor: row, point, fromRow: true, target } });
  };
  const atHand = useRowsAtHand(rowAt);
  const touches = useTouches((pressed) => openMenu(pressed, null), {
    rowAt,
    swipe: (row) => {
      const message = messageOf(row);
      const isOffered =
        isIdle(message) && isAnswerable(message) && reply && rights.postNow && getPreferences().swipeToReply;
      return isOffered ? () => reply(message) : null;
    },
    doubleTap: (row) => {
      const message = messageOf(row);
      const { doubleTapReact, quickReaction } = getPreferences();
      const isOffered = isIdle(message) && isAnswerable(message) && rights.addReactions && doubleTapReact;
      return isOffered ? () => void react(engine, message, quickReaction) : null;
    },
  });

  const wholePlace = useMemo(() => ({ ...place, pickReaction }), [place, pickReaction]);

  const pressKey = (event: KeyboardEvent) => {
    const { key, shiftKey, target } = event;
    if (isEditableTarget(target) || !(target instanceof HTMLElement)) return;
    const row = rowAt(target);
    if (row && (key === "ContextMenu" || (key === "F10" && shiftKey))) {
      event.preventDefault();
      openMenu(target, null);
    } else if (row && target === row && (key === "ArrowUp" || key === "ArrowDown")) {
      event.preventDefault();
      neighbourOf(content.current, row, key === "ArrowUp" ? -1 : 1)?.focus();
    }
  };

  const rows = new Set([...atHand.rows, menu?.row ?? null, picker?.row ?? null]);
  return (
    <MessagePlaceProvider value={wholePlace}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: everything is also offered by buttons in the rows */}
      <div
        ref={content}
        className="message-list-content"
        {...touches}
        {...atHand.listeners}
        onContextMenu={(event: MouseEvent) => {
          if (!rowAt(event.target) || isEditableTarget(event.target)) return;
          event.preventDefault();
          if (event.target instanceof Element) openMenu(event.target, { x: event.clientX, y: event.clientY });
        }}
        onKeyDown={pressKey}
      >
        {children}
        {[...rows].map((row) => {
          const message = row ? messageOf(row) : undefined;
          if (!row || !isText(message)) return null;
          return createPortal(
            <MessageTools
              message={message}
              show={(Dialog) => openDialog({ message, row }, Dialog)}
              onMore={(anchor) =>
                setMenu({ message, row, request: { anchor, point: null, fromRow: false, target: null } })
              }
            />,
            row,
            message.id,
          );
        })}
      </div>
      <MessageOverlays overlays={overlays} find={find} />
    </MessagePlaceProvider>
  );
}

function neighbourOf(content: HTMLElement | null, row: HTMLElement, step: 1 | -1): HTMLElement | undefined {
  const rows = [...(content?.querySelectorAll<HTMLElement>(".message-row") ?? [])];
  const next = rows[rows.indexOf(row) + step];
  // Above the first message stands how it began, or the way to earlier ones.
  return next ?? (step < 0 ? (content?.querySelector<HTMLElement>("button") ?? undefined) : undefined);
}

/** On its way to the tools of one message, a hand crosses others, whose tools would come under it. */
const CROSSING_MS = 300;

/** The rows that are pointed at or have the focus. */
function useRowsAtHand(rowAt: (target: EventTarget | null) => HTMLElement | null) {
  const [pointed, setPointed] = useState<HTMLElement | null>(null);
  const [entered, setEntered] = useState<HTMLElement | null>(null);
  useEffect(() => {
    const timer = setTimeout(() => setPointed(entered), pointed ? CROSSING_MS : 0);
    return () => clearTimeout(timer);
  }, [entered, pointed]);
  const [focused, setFocused] = useState<HTMLElement | null>(null);
  const noteFocus = useEffectEvent(({ target }: Event) => {
    setFocused(target instanceof Element && target.matches(":focus-visible") ? rowAt(target) : null);
  });
  // React tells of no focus that leaves a row while it draws, as when an edit has ended.
  useEffect(() => {
    const listen = (event: Event) => noteFocus(event);
    document.addEventListener("focusin", listen);
    return () => document.removeEventListener("focusin", listen);
  }, []);
  const listeners = {
    // Only a hand moves it: what comes to lie under a pointer at rest, as when somebody writes, nobody has pointed at.
    onPointerMoveCapture: ({ target, pointerType }: PointerEvent) => {
      if (pointerType === "mouse") setEntered(rowAt(target));
    },
    onPointerLeave: () => setEntered(null),
    onBlur: ({ relatedTarget }: FocusEvent) => {
      if (!rowAt(relatedTarget)) setFocused(null);
    },
  };
  return { rows: [pointed, focused], listeners };
}

/** A finger may rest, swipe or tap: what it does shows only on the way, so each is told of everything. */
function useTouches(onHold: (pressed: Element) => void, rowGestures: RowGestures) {
  const press = useLongPress(onHold);
  const gestures = useRowGestures(rowGestures);
  return {
    ...press,
    ...gestures,
    onPointerDown: (event: PointerEvent) => {
      press.onPointerDown(event);
      gestures.onPointerDown(event);
    },
    onPointerMove: (event: PointerEvent) => {
      press.onPointerMove(event);
      gestures.onPointerMove(event);
    },
    onPointerUp: (event: PointerEvent) => {
      press.onPointerUp(event);
      gestures.onPointerUp(event);
    },
    onPointerCancel: (event: PointerEvent) => {
      press.onPointerCancel(event);
      gestures.onPointerCancel();
    },
    onClickCapture: (event: MouseEvent) => {
      press.onClickCapture(event);
      gestures.onClickCapture(event);
    },
  };
}
