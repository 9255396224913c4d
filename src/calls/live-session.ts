/** Brings what the media session reports into the call's state. */
import { keepUnchanged } from "../application/state/unchanged";
import type { CallManager } from "./call-manager";
import type { CallSession, SessionEvents } from "./call-session";
import { type CallPhase, type CallState, type ScreenShareInfo, sharerOf } from "./call-state";
import { finishCall } from "./end-call";
import { createCallMedia } from "./media/create-call-media";

/** For the other side of a direct call to come back. */
const PEER_WINDOW_MS = 30_000;
/** Who has hung up is gone a moment before the service says so. */
const FAREWELL_MS = 1000;

/** `onLost` hears why the media server has ended the connection, which is then good for nothing any more. */
export function openSession(calls: CallManager, onLost: (reason: string | null) => void): CallSession {
  const events: SessionEvents = {
    changed: () => refreshCall(calls),
    security: (security) => calls.patch({ security }),
    flow: (media, path) => calls.patch({ media, path: path ?? calls.call.path }),
    latency: (latencyMs) => calls.patch({ latencyMs }),
    reconnecting() {
      // Nobody can tell who else has dropped out.
      calls.cancel("peer");
      calls.patch({ phase: "reconnecting", latencyMs: null, peerReconnecting: false });
    },
    reconnected() {
      calls.patch({ phase: settledPhase(calls) });
      awaitPeer(calls);
    },
    disconnected: onLost,
    remoteJoined() {
      calls.cancel("peer");
      const { phase, connectedAt } = calls.call;
      calls.patch({
        phase: phase === "reconnecting" ? phase : "connected",
        connectedAt: connectedAt ?? Date.now(),
        peerReconnecting: false,
      });
    },
    remoteLeft: () => awaitPeer(calls),
    audioBlocked: (audioBlocked) => calls.patch({ audioBlocked }),
    deviceLost(device) {
      calls.patch({ devices: { ...calls.call.devices, [device]: "missing" } });
    },
    speaking: (right) => setSpeaking(calls, right),
    shareEnded: (name) => calls.patch({ notice: `${name} stopped sharing their screen` }),
    shareStats: (shareStats) => calls.patch({ shareStats }),
    watchStats: (stats) => calls.patch({ watchStats: keepUnchanged(calls.call.watchStats, stats) }),
  };
  const session = createCallMedia(whileCurrent(events, () => calls.session === session));
  calls.session = session;
  return session;
}

function whileCurrent(events: SessionEvents, isCurrent: () => boolean): SessionEvents {
  const guarded = Object.entries(events).map(([name, handle]: [string, (...news: never[]) => void]) => [
    name,
    (...news: never[]) => {
      if (isCurrent()) handle(...news);
    },
  ]);
  return Object.fromEntries(guarded);
}

export function settledPhase({ call, session, isOwn }: CallManager): CallPhase {
  const hasCompany = call.connectedAt !== null || call.isGroup || (session?.remoteCount() ?? 0) > 0;
  if (hasCompany) return "connected";
  return isOwn ? "outgoing" : "connecting";
}

/** A direct call waits for its other side, but not for ever. */
export function awaitPeer(calls: CallManager): void {
  const isAlone = () => calls.session?.remoteCount() === 0;
  const { isGroup, connectedAt, phase } = calls.call;
  if (isGroup || connectedAt === null || phase === "reconnecting") return;
  if (!isAlone() || calls.isWaiting("peer")) return;
  calls.later("peer", FAREWELL_MS, () => {
    calls.patch({ peerReconnecting: true });
    calls.later("peer", PEER_WINDOW_MS - FAREWELL_MS, () => {
      if (isAlone()) finishCall(calls, "lost", { tell: true });
    });
  });
}

type SpeakingRight = Parameters<SessionEvents["speaking"]>[0];

const SPEAKING_NEWS: Record<SpeakingRight, string> = {
  allowed: "You can speak now. Turn on your microphone to be heard.",
  silenced: "A moderator has muted you in this community. The others can't hear you.",
  none: "You can only listen now. Raise your hand to ask to speak.",
};

/** A moderator has let the user speak, or has taken that away, perhaps in the middle of a sentence. */
function setSpeaking(calls: CallManager, right: SpeakingRight): void {
  const { voiceRoom, listenOnly, silenced, micOn } = calls.call;
  if (!voiceRoom) return;
  const before = listenOnly ? "none" : silenced ? "silenced" : "allowed";
  calls.patch({ listenOnly: right === "none", silenced: right === "silenced" });
  if (right !== before) calls.patch({ notice: SPEAKING_NEWS[right] });
  if (right !== "allowed" && micOn) calls.session?.setMicrophone(false).catch(() => {});
}

/** Reads the session's people and shares anew. */
export function refreshCall(calls: CallManager): void {
  const { session, call } = calls;
  const participants = keepUnchanged(call.participants, session?.participants() ?? []);
  const own = participants.find(({ isLocal }) => isLocal);
  if (!session || !own) return;
  const shares = keepUnchanged(call.shares, session.shares());
  const { micOn, cameraOn, screenOn: screenSharing } = own;
  // A screen may come without the sound that was asked for, and its sound may end before it.
  const shareAudio = shares.some(({ isLocal, withAudio }) => isLocal && withAudio);
  calls.patch({ participants, shares, micOn, cameraOn, screenSharing, shareAudio });
  const { watching, watchDismissed } = shownShare(call, shares);
  calls.patch({ watchDismissed });
  if (watching !== call.watching) showShare(calls, watching);
}

export function showShare(calls: CallManager, watching: string | null): void {
  calls.patch({ watching, watchStats: null });
  calls.session?.watchShare(watching);
}

/** The first share shows by itself, unless the user has closed one; and the next takes the place of one that ends. */
function shownShare(
  { watching, watchDismissed }: CallState,
  shares: readonly ScreenShareInfo[],
): Pick<CallState, "watching" | "watchDismissed"> {
  const others = shares.filter(({ isLocal }) => !isLocal);
  const isDismissed = watchDismissed && others.length > 0;
  if (watching === null && isDismissed) return { watching, watchDismissed: isDismissed };
  const sharer = sharerOf(watching);
  const shown =
    others.find(({ key }) => key === watching) ??
    others.find(({ identity }) => identity === sharer) ??
    others[0];
  return { watching: shown?.key ?? null, watchDismissed: isDismissed };
}
