/** A call that goes on in a conversation: its people, and how long. */
import { MonitorUp, Phone, Video } from "lucide-react";
import { useEffect, useState } from "react";
import { type CallSummary, summarizeConversationCall } from "../../application/lists/conversation-lists";
import { useAppState } from "../../application/state/engine-context";
import { keepUnchanged } from "../../application/state/unchanged";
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
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);
  return <span dir="ltr">· {formatRunningTime(now - since)}</span>;
}

function formatRunningTime(milliseconds: number): string {
  const whole = Math.max(0, Math.floor(milliseconds / 1000));
  const hours = Math.floor(whole / 3600);
  const minutes = Math.floor((whole % 3600) / 60);
  const two = (count: number) => String(count).padStart(2, "0");
  const seconds = two(whole % 60);
  return hours > 0 ? `${hours}:${two(minutes)}:${seconds}` : `${minutes}:${seconds}`;
}
