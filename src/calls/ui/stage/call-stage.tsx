/** The call over the whole window. */
import { Minimize2, Volume2 } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import { onRouteChange } from "../../../application/navigation/routes";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { useInert } from "../../../application/ui/inert";
import { focusScreen, useFocusTrap } from "../../../application/ui/keys/focus";
import { takesText } from "../../../application/ui/keys/focus-stops";
import { setMinimized } from "../../call-view";
import { CallStatus } from "../call-status";
import { callTitle } from "../call-texts";
import { CallControls } from "./call-controls";
import { CallNotices } from "./call-notices";
import { CallSecurityBadge, CallVerificationPanel } from "./call-security";
import { CallTiles } from "./call-tiles";
import { orderParticipantsByHand } from "./people-order";
import { RaiseHandButton, RoomPeopleButton, RoomPeopleList } from "./room-people";
import "./call-stage.css";

/** News stands above it, and so do the dialogs that open later. */
const BEHIND = ".shell > :not(.top-bar, .news-line), .top-bar > :not(.news-line), .scrim, .media-viewer";

export function CallStage() {
  const engine = useEngine();
  const stage = useRef<HTMLElement>(null);
  const [isCodeOpen, setCodeOpen] = useState(false);
  const [isPeopleOpen, setPeopleOpen] = useState(false);
  const title = useAppState(({ call }) => callTitle(call));
  const isEnded = useAppState(({ call }) => call.phase === "ended");
  const isVoiceRoom = useAppState(({ call }) => call.voiceRoom);
  const code = useAppState(({ call }) => (call.phase === "ended" ? null : call.verification));
  const people = useAppState(({ call }) => orderParticipantsByHand(call).length);
  useInert(BEHIND, true);
  useFocusTrap(stage, true);
  // Who has ended it by a key begins no other one by the next.
  useEffect(() => () => void (takesText(document.activeElement) || focusScreen()), []);
  // Whoever goes to another place, from a notice or by a key, wants to see it.
  useEffect(() => onRouteChange(() => setMinimized(engine, true)), [engine]);

  const showsPeople = isVoiceRoom && isPeopleOpen && !isEnded;
  return createPortal(
    <section
      ref={stage}
      className={showsPeople ? "call-stage with-people" : "call-stage"}
      tabIndex={-1}
      aria-label={`Call with ${title}`}
    >
      <header className="call-stage-head">
        <button
          type="button"
          className="icon-button"
          aria-label="Minimise the call"
          disabled={isEnded}
          onClick={() => setMinimized(engine, true)}
        >
          <Minimize2 size={18} aria-hidden />
        </button>
        {isVoiceRoom && <Volume2 size={18} aria-hidden />}
        <div className="call-stage-title">
          <h1 dir="auto">{title}</h1>
          <CallStatus />
        </div>
        {code && <CallSecurityBadge isOpen={isCodeOpen} onToggle={() => setCodeOpen(!isCodeOpen)} />}
      </header>
      <div className="call-stage-people">
        {code && isCodeOpen && <CallVerificationPanel {...code} />}
        <CallNotices />
        <CallTiles />
      </div>
      {showsPeople && <RoomPeopleList />}
      <CallControls
        roomButtons={
          isVoiceRoom && (
            <>
              <RaiseHandButton />
              <RoomPeopleButton
                isOpen={isPeopleOpen}
                onToggle={() => setPeopleOpen(!isPeopleOpen)}
                count={people}
              />
            </>
          )
        }
      />
    </section>,
    document.body,
  );
}
