/** A voice channel: who talks there, and the way in. */
import { Maximize2, Phone, UserPlus } from "lucide-react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { summarizeConversationCall } from "../../application/lists/conversation-lists";
import { navigateTo } from "../../application/navigation/routes";
import { updatePreferences } from "../../application/preferences/prefs";
import { shallowEqual, useAppState, useEngine } from "../../application/state/engine-context";
import { EmptyState } from "../../application/ui/empty-state";
import { MascotArt } from "../../application/ui/pictures/mascot-art";
import { useOrgDetail } from "../../community/permissions/access";
import { FirstStepsGate } from "../../discovery/onboarding/first-steps-gate";
import { CALL_ERROR_TEXTS } from "../call-errors";
import { isTakingPart } from "../call-state";
import { isCallSupported } from "../call-support";
import { setMinimized } from "../call-view";
import { startCall } from "../start-call";
import { CallParticipantAvatar } from "./call-avatar";
import { type VoiceRoomJoinState, voiceRoomJoinState } from "./voice-room-join";
import "./voice-room-page.css";

interface RoomProps {
  channel: Conversation;
}

/**
 * Puts together the notes, the people and the footer. The join state is worked out once here, and
 * both the notes and the button use it, so they can't disagree.
 */
export function VoiceRoomPage({ channel }: RoomProps) {
  const { id, orgId, options, canSpeak } = channel;
  const state = useJoinState(channel);
  const inCall = useAppState(isTakingPart);
  // A missing canSpeak counts as permission; only an explicit false gives the listener's text.
  // Outside stages there is no such text.
  const stageText = options?.stage === true ? stageTextFor(canSpeak !== false) : null;
  // Stage text and rights notice can appear together, for a listener on a stage for example. While
  // the user's call is this room's, the gate gets null instead of the community's id.
  return (
    <section className="voice-room-page" aria-label="Voice room">
      <div className="voice-room-page-body">
        {(stageText || state.notice) && (
          <div className="voice-room-page-notes">
            {stageText && <p>{stageText}</p>}
            {state.notice && <p>{state.notice}</p>}
          </div>
        )}
        <PeopleInRoom id={id} />
      </div>
      <FirstStepsGate orgId={state.action === "open" ? null : orgId}>
        <footer className={inCall ? "voice-room-page-foot in-call" : "voice-room-page-foot"}>
          {orgId && <InviteRow orgId={orgId} />}
          <WayIn id={id} state={state} />
        </footer>
      </FirstStepsGate>
    </section>
  );
}

/**
 * Gathers facts from the channel, the call, the server and the browser into the plain record that
 * voiceRoomJoinState judges. Missing rights count as granted, as only false refuses.
 */
function useJoinState({ id, canConnect, canSpeak, archived }: Conversation): VoiceRoomJoinState {
  // A call that merely rings doesn't count as taking part, so it doesn't block joining.
  const inCall = useAppState(isTakingPart);
  const isHere = useAppState(({ call }) => call.conversationId === id);
  const isOffered = useAppState(({ server }) => server?.calling === true);
  const unsupported = isCallSupported() ? null : CALL_ERROR_TEXTS.UNSUPPORTED;
  // At most one of the first two can be true, as they differ only in isHere. Taking part in "room"
  // while viewing "room" gives true and false; viewing another channel gives false and true;
  // without a call both are false.
  return voiceRoomJoinState({
    inThisRoom: inCall && isHere,
    inAnotherCall: inCall && !isHere,
    canConnect: canConnect !== false,
    canSpeak: canSpeak !== false,
    callingProblem: isOffered ? unsupported : "Calling isn't set up on this server",
    archived,
  });
}

/**
 * Both texts point into the call, because raising a hand and giving the word happen there and not
 * on this page.
 */
function stageTextFor(canSpeak: boolean): string {
  return canSpeak
    ? "This is a stage: listeners raise a hand, and moderators let them speak from the call's people list."
    : "This is a stage: you listen until a moderator lets you speak. Raise your hand in the call to ask.";
}

function PeopleInRoom({ id }: { id: string }) {
  // The fallback makes a new empty array each time the selector runs. Comparing with shallowEqual
  // looks at the contents, so an unchanged list doesn't count as a change.
  const userIds = useAppState((state) => summarizeConversationCall(state, id)?.people ?? [], shallowEqual);
  // An unknown call and a call without people look the same here: both end as an empty list and
  // show the invitation to join.
  if (userIds.length === 0) {
    return (
      <EmptyState
        picture={<MascotArt pose="loading" size={120} />}
        title="No one is here yet"
        text="Join to start talking. Voice channels are for talking only, not messages."
      />
    );
  }
  return (
    <>
      <h2>In the room — {userIds.length}</h2>
      <ul>
        {userIds.map((userId) => (
          <PersonInRoom key={userId} userId={userId} />
        ))}
      </ul>
    </>
  );
}

function PersonInRoom({ userId }: { userId: string }) {
  // Compared with the signed-in device's user, so the own entry gets "(you)" in both the title and
  // the visible text.
  const isSelf = useEngine().device.userId === userId;
  // Uses || outside the selector, so an unknown user and an empty display name both become
  // "Someone".
  const name = useAppState(({ users }) => users[userId]?.displayName) || "Someone";
  return (
    <li className="card">
      <CallParticipantAvatar userId={userId} name={name} size={64} />
      <span title={isSelf ? `${name} (you)` : name}>
        <bdi>{name}</bdi>
        {isSelf && " (you)"}
      </span>
    </li>
  );
}

/**
 * A component of its own because useOrgDetail needs a community id, and the page renders this row
 * only when the channel has one.
 */
function InviteRow({ orgId }: { orgId: string }) {
  const { perms } = useOrgDetail(orgId);
  if (!perms.canInvite) return null;
  const invite = () => {
    // Must come before navigating: the route names the invitations page but no community, so the
    // chosen one travels through the preferences.
    updatePreferences({ orgId });
    navigateTo({ section: "workspace", workspacePage: "invitations" });
  };
  return (
    <button type="button" className="person-row" onClick={invite}>
      <span className="icon-tile">
        <UserPlus size={18} aria-hidden />
      </span>
      <span className="two-lines">
        <strong>Invite people</strong>
        <small>Let the community know you're here</small>
      </span>
    </button>
  );
}

/** One button for both ways, so that the focus comes back to it from the call. */
function WayIn({ id, state }: { id: string; state: VoiceRoomJoinState }) {
  // The action decides what a press does: "open" brings the minimized call back, "join" starts a
  // call in this channel.
  const engine = useEngine();
  const { action, joinEnabled, why } = state;
  const isOpen = action === "open";
  const Icon = isOpen ? Maximize2 : Phone;
  // In the open state joinEnabled is false, yet the button must work, so disabled tests both. The
  // description is linked only while the reason is rendered, as its id would otherwise point at
  // nothing. Someone without the right to connect gets a disabled button and no reason here; the
  // notice above explains it.
  return (
    <div className="voice-room-page-way">
      <button
        type="button"
        className={joinEnabled ? "button large" : "button secondary large"}
        disabled={!isOpen && !joinEnabled}
        aria-describedby={why ? "voice-room-page-why" : undefined}
        onClick={() => (isOpen ? setMinimized(engine, false) : void startCall(engine, id, false))}
      >
        <Icon size={16} aria-hidden />
        {isOpen ? "Open the call" : "Join voice"}
      </button>
      {why && <small id="voice-room-page-why">{why}</small>}
    </div>
  );
}
