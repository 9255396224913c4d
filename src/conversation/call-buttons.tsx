/** Calls the people of a conversation, or says why that can't be done now. */
import { Phone, Video } from "lucide-react";
import type { Conversation } from "../../contract/conversations/conversation-records";
import { useAppState, useEngine } from "../application/state/engine-context";
import { isTakingPart } from "../calls/call-state";
import { isCallSupported } from "../calls/call-support";
import { startCall } from "../calls/start-call";

export interface CallPlace {
  serverCalling: boolean;
  /** This browser can take part in encrypted calls. */
  supported: boolean;
  archived: boolean;
  canPost: boolean;
  /** The user is in a call. */
  busy: boolean;
  /** A call goes on here. */
  running: boolean;
}

const HINDRANCES: readonly [(place: CallPlace) => boolean, string][] = [
  [({ serverCalling }) => !serverCalling, "Calling isn't set up on this server"],
  [
    ({ supported }) => !supported,
    "This computer can't encrypt call media end to end. Update Vantro, or answer on your phone.",
  ],
  [({ archived }) => archived, "This channel is archived"],
  [({ canPost }) => !canPost, "You can't start calls here"],
  [({ busy }) => busy, "You're already in a call"],
  [({ running }) => running, "A call is in progress: join it below"],
];

export function callHindrance(place: CallPlace): string | null {
  return HINDRANCES.find(([applies]) => applies(place))?.[1] ?? null;
}

/** Whoever calls comes back to the button when the call is made small, so that it keeps the focus and says what hinders. */
export function CallButtons({ conversation }: { conversation: Conversation }) {
  const engine = useEngine();
  const { id, archived, canPost } = conversation;
  const serverCalling = useAppState((state) => state.server?.calling ?? false);
  const busy = useAppState(isTakingPart);
  // Whoever calls back while it rings answers.
  const running = useAppState(
    ({ call, calls }) => id in calls && !(call.phase === "incoming" && call.conversationId === id),
  );
  const supported = isCallSupported();
  const hindrance = callHindrance({ serverCalling, supported, archived, canPost, busy, running });
  const start = (video: boolean) => {
    if (hindrance === null) void startCall(engine, id, video);
  };
  return (
    <>
      <button
        type="button"
        className="icon-button"
        aria-label="Start a voice call"
        title={hindrance ?? "Voice call"}
        aria-disabled={hindrance !== null || undefined}
        onClick={() => start(false)}
      >
        <Phone size={18} aria-hidden />
      </button>
      <button
        type="button"
        className="icon-button"
        aria-label="Start a video call"
        title={hindrance ?? "Video call"}
        aria-disabled={hindrance !== null || undefined}
        onClick={() => start(true)}
      >
        <Video size={18} aria-hidden />
      </button>
    </>
  );
}
