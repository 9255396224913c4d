/** The call in a corner of its own while the user looks at something else. */
import { GripVertical, Maximize2, PhoneOff } from "lucide-react";
import { useLayoutEffect, useRef } from "react";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { setMinimized } from "../call-view";
import { hangUp } from "../end-call";
import { CallStatus } from "./call-status";
import { callTitle } from "./call-texts";
import { useMovableWindow } from "./movable-window";
import "./mini-call-window.css";

export function MiniCallWindow() {
  const engine = useEngine();
  const frame = useRef<HTMLElement>(null);
  const { style, nudge, dragging } = useMovableWindow(frame);
  const title = useAppState(({ call }) => callTitle(call));
  const isEnded = useAppState(({ call }) => call.phase === "ended");
  useRoom(style === undefined);
  return (
    <section
      ref={frame}
      className={style ? "mini-call-window moved" : "mini-call-window"}
      style={style}
      aria-label={`Call with ${title}`}
      data-above-dialogs
      inert={isEnded}
      onMouseDown={(event) => event.preventDefault()}
    >
      <button
        type="button"
        className="mini-call-window-grip"
        aria-label="Move the call window (arrow keys)"
        onKeyDown={nudge}
        {...dragging}
      >
        <GripVertical size={18} aria-hidden />
      </button>
      <span className="two-lines" {...dragging}>
        <strong dir="auto">{title}</strong>
        <CallStatus />
      </span>
      <button
        type="button"
        className="icon-button"
        aria-label="Show the call"
        onClick={() => setMinimized(engine, false)}
      >
        <Maximize2 size={18} aria-hidden />
      </button>
      <button
        type="button"
        className="icon-button mini-call-window-end"
        aria-label="Hang up"
        onClick={() => hangUp(engine)}
      >
        <PhoneOff size={18} aria-hidden />
      </button>
    </section>
  );
}

/** It would hide buttons of dialogs, and in its usual place the newest messages: they step back for it. */
function useRoom(isInPlace: boolean): void {
  useLayoutEffect(() => {
    const { classList } = document.body;
    classList.add("with-mini-call");
    classList.toggle("in-place", isInPlace);
    return () => classList.remove("with-mini-call", "in-place");
  }, [isInPlace]);
}
