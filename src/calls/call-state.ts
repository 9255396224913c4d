/** The call that this device takes part in, as every call screen reads it. */
import type { ShareLimitation, ShareQuality } from "./share-quality";

const CALL_PHASES = [
  "idle",
  "outgoing",
  "incoming",
  "connecting",
  "connected",
  "reconnecting",
  /** Shown for a moment before the next "idle". */
  "ended",
] as const;
export type CallPhase = (typeof CALL_PHASES)[number];

export type CallSecurity = "verifying" | "waiting" | "encrypted" | "problem";
/** What arrives from the others: "stalled" when it should but doesn't. */
export type MediaFlow = "none" | "waiting" | "flowing" | "quiet" | "stalled";
export type DeviceIssue = "denied" | "missing" | "busy" | "failed";

export interface CallParticipant {
  /** One device's in the media room. */
  identity: string;
  userId: string;
  name: string;
  isLocal: boolean;
  speaking: boolean;
  micOn: boolean;
  cameraOn: boolean;
  screenOn: boolean;
  connectionWeak: boolean;
  e2eeProblem: boolean;
  mirrored: boolean;
}

export interface ScreenShareInfo {
  key: string;
  identity: string;
  userId: string;
  name: string;
  isLocal: boolean;
  withAudio: boolean;
  /** Its encryption is proven, so that it may be shown. */
  ready: boolean;
}

/** The identity of whoever shares: the key goes on with one share of theirs. */
export function sharerOf(key: string | null): string | null {
  return key?.slice(0, key.lastIndexOf("#")) ?? null;
}

export interface VideoStats {
  width: number;
  height: number;
  fps: number;
}

/** How the user's own screen share goes out. */
export interface ShareReport {
  quality: ShareQuality;
  captured: { width: number; height: number; frameRate: number | null } | null;
  sent: VideoStats | null;
  /** The step of the quality's ladder; 0 is the quality itself. */
  level: number;
  limitation: ShareLimitation;
}

/** What the people in a call compare to know that nobody listens in. */
export interface CallVerification {
  emoji: string[];
  digits: string;
}

/** Also while it rings. The last moments of a call that has ended hold up nobody. */
export function isInCall({ call }: { call: Pick<CallState, "phase"> }): boolean {
  return call.phase !== "idle" && call.phase !== "ended";
}

/** A call that only rings keeps nobody from another. */
export function isTakingPart(state: { call: Pick<CallState, "phase"> }): boolean {
  return isInCall(state) && state.call.phase !== "incoming";
}

/** Why the user isn't in the call that they wanted. They may have looked away. */
export interface CallFailure extends Pick<CallState, "title" | "voiceRoom"> {
  text: string;
}

export interface CallState {
  phase: CallPhase;
  callId: string | null;
  conversationId: string | null;
  title: string;
  subtitle: string | null;
  /** The avatar colour of the other person. */
  colorIndex: number;
  /** The call began as a video call. */
  video: boolean;
  isGroup: boolean;
  micOn: boolean;
  cameraOn: boolean;
  screenSharing: boolean;
  participants: readonly CallParticipant[];
  /** When somebody else was first there. */
  connectedAt: number | null;
  security: CallSecurity;
  verification: CallVerification | null;
  /** For the user to read. */
  error: string | null;
  endReason: string | null;
  waitingForKey: boolean;
  /** The other side rings. */
  alerted: boolean;
  media: MediaFlow;
  /** How the media server is reached. */
  path: string | null;
  latencyMs: number | null;
  peerReconnecting: boolean;
  devices: { microphone: DeviceIssue | null; camera: DeviceIssue | null };
  /** The browser is asking the user for a device. */
  askingPermission: boolean;
  /** The browser plays no sound before a click. */
  audioBlocked: boolean;
  minimized: boolean;
  /** Grows with every connection, so that video elements attach again. */
  mediaEpoch: number;
  voiceRoom: boolean;
  /** User ids in the order in which the hands went up. */
  hands: readonly string[];
  canModerate: boolean;
  notice: string | null;
  deafened: boolean;
  shareQuality: ShareQuality | null;
  shareQualities: readonly ShareQuality[];
  shareAudio: boolean;
  shareStats: ShareReport | null;
  shares: readonly ScreenShareInfo[];
  /** The key of the share on show. */
  watching: string | null;
  watchDismissed: boolean;
  watchStats: VideoStats | null;
  listenOnly: boolean;
  /** A moderator has muted the user, who can't change that. */
  silenced: boolean;
  /** Stays until it is closed, or they go into another call. */
  failure: CallFailure | null;
}

export const IDLE_CALL_STATE: CallState = {
  phase: "idle",
  callId: null,
  conversationId: null,
  title: "",
  subtitle: null,
  colorIndex: 0,
  video: false,
  isGroup: false,
  micOn: true,
  cameraOn: false,
  screenSharing: false,
  participants: [],
  connectedAt: null,
  security: "verifying",
  verification: null,
  error: null,
  endReason: null,
  waitingForKey: false,
  alerted: false,
  media: "none",
  path: null,
  latencyMs: null,
  peerReconnecting: false,
  devices: { microphone: null, camera: null },
  askingPermission: false,
  audioBlocked: false,
  minimized: false,
  mediaEpoch: 0,
  voiceRoom: false,
  hands: [],
  canModerate: false,
  notice: null,
  deafened: false,
  shareQuality: null,
  shareQualities: ["standard", "high"],
  shareAudio: false,
  shareStats: null,
  shares: [],
  watching: null,
  watchDismissed: false,
  watchStats: null,
  listenOnly: false,
  silenced: false,
  failure: null,
};
