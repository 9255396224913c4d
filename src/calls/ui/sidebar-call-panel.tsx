/** The user's call at the foot of the sidebar, wherever they are in the app. */
import { PhoneOff, UserPlus } from "lucide-react";
import { useLayoutEffect, useRef } from "react";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { Facts } from "../../application/ui/facts";
import { focusScreen } from "../../application/ui/keys/focus";
import { type CallPhase, isTakingPart } from "../call-state";
import { setMinimized } from "../call-view";
import { hangUp } from "../end-call";
import { formatCallClock, useSecondsSince } from "./call-clock";
import { CallConnectionIndicator } from "./call-connection-indicator";
import { callTitle } from "./call-texts";
import { inviteToCommunity, useInvitingCommunity } from "./invite-button";
import { CameraButton, ScreenButton } from "./stage/device-buttons";
import "./sidebar-call-panel.css";

export default function SidebarCallPanel() {
  const isShown = useAppState(isTakingPart);
  return isShown && <CallPanel />;
}

function CallPanel() {
  const engine = useEngine();
  const phase = useAppState(({ call }) => call.phase);
  const title = useAppState(({ call }) => callTitle(call));
  const hasVideo = useAppState(({ call }) => call.participants.some(({ cameraOn }) => cameraOn));
  const isReady = useAppState(({ call }) => call.phase === "connected" && call.verification !== null);
  const panel = useRef<HTMLElement>(null);
  // The next press isn't meant for what stands below: that is the account.
  useLayoutEffect(() => {
    const element = panel.current;
    return () => {
      if (element?.contains(document.activeElement)) focusScreen();
    };
  }, []);
  return (
    <section ref={panel} className="sidebar-call-panel" aria-label="Your call">
      <div>
        <CallConnectionIndicator />
        <button
          type="button"
          className="sidebar-call-panel-call"
          title="Show the call"
          aria-label={`Show the call: ${title}`}
          onClick={() => setMinimized(engine, false)}
        >
          <span className="two-lines">
            <strong className={phase === "connected" ? "connected" : undefined}>
              {stateText(phase, hasVideo)}
            </strong>
            <Whereabouts title={title} />
          </span>
        </button>
        <button type="button" className="icon-button" aria-label="Disconnect" onClick={() => hangUp(engine)}>
          <PhoneOff size={18} aria-hidden />
        </button>
      </div>
      <fieldset disabled={!isReady}>
        <CameraButton />
        <ScreenButton />
        <InviteButton />
      </fieldset>
    </section>
  );
}

function stateText(phase: CallPhase, hasVideo: boolean): string {
  if (phase !== "connected") return "Connecting…";
  return hasVideo ? "Video Connected" : "Voice Connected";
}

function Whereabouts({ title }: { title: string }) {
  const since = useAppState(({ call }) => call.connectedAt);
  const now = useSecondsSince(since);
  const community = useAppState(({ call, conversations, orgs }) => {
    const orgId = conversations[call.conversationId ?? ""]?.orgId;
    return orgId && orgs.find(({ id }) => id === orgId)?.name;
  });
  return (
    <small>
      <span>
        <Facts of={[title, community]} between=" / " />
      </span>
      {since !== null && (
        <>
          <span>·</span>
          <time>{formatCallClock(now - since)}</time>
        </>
      )}
    </small>
  );
}

function InviteButton() {
  const orgId = useInvitingCommunity();
  if (!orgId) return null;
  return (
    <button
      type="button"
      className="icon-button"
      aria-label="Invite people"
      onClick={() => inviteToCommunity(orgId)}
    >
      <UserPlus size={18} aria-hidden />
    </button>
  );
}
