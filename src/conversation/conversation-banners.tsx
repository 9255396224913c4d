/** What needs attention in a conversation, between its head and its messages. */
import { BellOff, KeyRound, Lock, Phone, ScreenShare, Video } from "lucide-react";
import type { ReactNode } from "react";
import type { Conversation } from "../../contract/conversations/conversation-records";
import { otherDmMember } from "../application/lists/conversation-names";
import { useShellDialogs } from "../application/navigation/shell-dialogs";
import type { AppState } from "../application/state/app-state";
import { shallowEqual, useAppState, useEngine } from "../application/state/engine-context";
import { isInCall, isTakingPart } from "../calls/call-state";
import { isCallSupported } from "../calls/call-support";
import { joinCall } from "../calls/start-call";
import { formatTimeAgo, formatTimeUntil, inText } from "../i18n/dates";
import { type Translate, useText } from "../i18n/text";
import { ConnectionRequestBanner, MessageRequestSentBanner } from "../people/requests/request-banners";
import { useMinutes } from "./use-minutes";
import "./conversation-banners.css";

interface BannerProps {
  conversation: Conversation;
}

/** In their order. Each draws nothing while all is well. */
export function ConversationBanners({ conversation }: BannerProps) {
  return (
    <>
      <CommunityLockedBanner conversation={conversation} />
      <MessageRequestSentBanner request={conversation.request} />
      <Requester conversation={conversation} />
      <PausedBanner conversation={conversation} />
      <ChangedKeys conversation={conversation} />
      <LiveCallBanner conversation={conversation} />
    </>
  );
}

function Requester({ conversation }: BannerProps) {
  const member = otherDmMember(conversation, useEngine().device.userId);
  return member && <ConnectionRequestBanner person={member} />;
}

interface FrameProps {
  kind?: "warning";
  role?: "status" | "alert";
  icon: ReactNode;
  children: ReactNode;
}

function Frame({ kind, role, icon, children }: FrameProps) {
  return (
    <div className={kind ? `conversation-banner ${kind}` : "conversation-banner"} role={role}>
      {icon}
      {children}
    </div>
  );
}

function CommunityLockedBanner({ conversation }: BannerProps) {
  const until = useAppState(({ orgs }) => orgs.find(({ id }) => id === conversation.orgId)?.lockedUntil) ?? 0;
  const now = useMinutes(until > 0);
  if (until <= now) return null;
  return (
    <Frame kind="warning" role="status" icon={<Lock size={18} aria-hidden />}>
      <p>
        This community is locked and unlocks {formatTimeUntil(until, now)}. Nobody new can join and only
        moderators can chat for now.
      </p>
    </Frame>
  );
}

function PausedBanner({ conversation }: BannerProps) {
  const text = useText();
  const { userId } = useEngine().device;
  const member = otherDmMember(conversation, userId);
  const name = useAppState(({ users }) => {
    const user = member && users[member.id];
    return user?.notificationsPaused ? user.displayName : null;
  });
  if (!name) return null;
  return (
    <Frame role="status" icon={<BellOff size={18} aria-hidden />}>
      <p>{text("conv_paused", { name })}</p>
    </Frame>
  );
}

function ChangedKeys({ conversation }: BannerProps) {
  const text = useText();
  const dialogs = useShellDialogs();
  const userIds = useAppState(({ identityAlerts }) => {
    const ids = identityAlerts.map(({ userId }) => userId);
    // Of a large conversation nobody says here who is in it.
    return ids.filter((id) => conversation.members?.some((member) => member.id === id) ?? true);
  }, shallowEqual);
  const names = useAppState(
    ({ users }) => userIds.map((id) => users[id]?.displayName || text("conv_someone")),
    shallowEqual,
  );
  return userIds.map((userId, index) => (
    <Frame key={userId} kind="warning" role="alert" icon={<KeyRound size={18} aria-hidden />}>
      <p>{text("conv_key_changed", { name: names[index] ?? "" })}</p>
      <button
        type="button"
        className="button secondary small"
        onClick={() => dialogs.open({ kind: "identity", userId })}
      >
        {text("conv_review")}
      </button>
    </Frame>
  ));
}

function LiveCallBanner({ conversation }: BannerProps) {
  const text = useText();
  const { id, voice } = conversation;
  const call = useAppState((state) =>
    state.call.conversationId === id && isInCall(state) ? null : state.calls[id],
  );
  const sharing = useAppState(
    ({ users }) => (call?.sharing ?? []).map((userId) => users[userId]?.displayName || text("react_someone")),
    shallowEqual,
  );
  const now = useMinutes(Boolean(call));
  if (!call || voice) return null;
  const CallIcon = sharing.length > 0 ? ScreenShare : call.video ? Video : Phone;
  return (
    <Frame icon={<CallIcon size={18} aria-hidden />}>
      <p>
        {liveCallText(text, call, now)}
        {sharing.length > 0 && ` ${text("live_sharing", { names: sharing.join(", ") })}`}
      </p>
      <JoinButton conversationId={id} callId={call.id} video={call.video} />
    </Frame>
  );
}

function liveCallText(
  text: Translate,
  { video, createdAt }: { video: boolean; createdAt?: number | null },
  now: number,
): string {
  if (!createdAt) return text(video ? "conv_video_call" : "conv_voice_call");
  const when = inText(formatTimeAgo(createdAt, now));
  return text(video ? "conv_video_call_since" : "conv_voice_call_since", { when });
}

function JoinButton({
  conversationId,
  callId,
  video,
}: {
  conversationId: string;
  callId: string;
  video: boolean;
}) {
  const engine = useEngine();
  const text = useText();
  const hindrance = useAppState(joinHindrance);
  if (hindrance) return <span className="faint">{text(hindrance)}</span>;
  return (
    <button
      type="button"
      className="button small"
      onClick={() => void joinCall(engine, conversationId, callId, video)}
    >
      {text("conv_join")}
    </button>
  );
}

function joinHindrance(state: AppState) {
  if (!state.server?.calling) return "call_why_server";
  if (!isCallSupported()) return "call_why_browser";
  return isTakingPart(state) ? "call_why_busy" : null;
}
