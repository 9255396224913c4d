/** A call that goes on in a conversation: its people, and how long. */
import { MonitorUp, Phone, Video } from "lucide-react";
import { type CallSummary, summarizeConversationCall } from "../../application/lists/conversation-lists";
import { useAppState } from "../../application/state/engine-context";
import { keepUnchanged } from "../../application/state/unchanged";
import { formatCallClock, useSecondsSince } from "../../calls/ui/call-clock";
import { useText } from "../../i18n/text";
import { withLiveChannels } from "../lists/shown-conversations";

const sameCall = (one: CallSummary | null, other: CallSummary | null) => keepUnchanged(one, other) === one;

export function useLiveCall(conversationId: string): CallSummary | null {
  return useAppState((state) => summarizeConversationCall(withLiveChannels(state), conversationId), sameCall);
}

export function LiveCallBadge({ conversationId }: { conversationId: string }) {
  const text = useText();
  const call = useLiveCall(conversationId);
  const sharers = useAppState(({ users }) =>
    (call?.sharing ?? []).map((id) => users[id]?.displayName ?? "Someone").join(", "),
  );
  if (!call) return null;
  const kind = text(call.video ? "live_video" : "live_voice");
  const people = call.people.length;
  const label = people > 0 ? text("live_people", { kind, n: people }) : kind;
  const Icon = sharers ? MonitorUp : call.video ? Video : Phone;
  return (
    <span
      className="live-call"
      role="img"
      aria-label={sharers ? `${label} · ${text("live_sharing", { names: sharers })}` : label}
    >
      <Icon size={14} aria-hidden />
      {people > 0 && people}
      {call.since !== null && <RunningTime since={call.since} />}
    </span>
  );
}

function RunningTime({ since }: { since: number }) {
  const now = useSecondsSince(since);
  return (
    <>
      <span>·</span>
      <time>{formatCallClock(now - since)}</time>
    </>
  );
}
