/** One connection of this device to a call's media room, as the rest of the calls sees it. */
import type { CallJoin } from "../../contract/conversations/call-records";
import type {
  CallParticipant,
  CallSecurity,
  DeviceIssue,
  MediaFlow,
  ScreenShareInfo,
  ShareReport,
  VideoStats,
} from "./call-state";
import type { MicrophoneOptions } from "./devices";
import type { ShareQuality } from "./share-quality";

export interface SessionEvents {
  /** Participants or shares are others than before. */
  changed(): void;
  security(security: CallSecurity): void;
  /** The path is null where it isn't known. */
  flow(media: MediaFlow, path: string | null): void;
  latency(milliseconds: number | null): void;
  reconnecting(): void;
  reconnected(): void;
  /** For good, and not by this device. The reason is the media server's word for it. */
  disconnected(reason: string | null): void;
  remoteJoined(): void;
  remoteLeft(remaining: number): void;
  audioBlocked(isBlocked: boolean): void;
  /** Unplugged or taken away during the call, and nothing could take its place. */
  deviceLost(device: "microphone" | "camera"): void;
  /** Whether the service lets this device speak. Of who is silenced it takes pictures all the same. */
  speaking(right: "allowed" | "silenced" | "none"): void;
  shareEnded(name: string): void;
  /** Null when the own share has stopped. */
  shareStats(stats: ShareReport | null): void;
  /** Null when another share is watched, or none. */
  watchStats(stats: VideoStats | null): void;
}

export interface ShareOptions {
  quality: ShareQuality;
  audio: boolean;
}

export type DeviceIssues = Record<"microphone" | "camera", DeviceIssue | null>;

/** It connects once and disconnects once; whoever rejoins a call takes another. */
export interface CallSession {
  /** Opens the devices before the call needs them. */
  prepare(
    wanted: { microphone: boolean; camera: boolean },
    options: MicrophoneOptions,
  ): Promise<DeviceIssues>;
  connect(media: CallJoin["media"], key: string): Promise<void>;
  disconnect(): Promise<void>;

  /** Before the connection too: then nothing of a muted microphone is ever sent. */
  setMicrophone(on: boolean): Promise<void>;
  setCamera(on: boolean): Promise<void>;
  startShare(options: ShareOptions): Promise<void>;
  stopShare(): Promise<void>;
  setShareQuality(quality: ShareQuality): Promise<void>;
  switchDevice(kind: MediaDeviceKind, deviceId: string): Promise<void>;
  /** Null where nothing is known of it. */
  activeDevice(kind: MediaDeviceKind): string | null;
  startAudio(): Promise<void>;
  setDeafened(deafened: boolean): void;
  /** The volume goes from 0 to 100; without a speaker it is the system's. */
  setOutput(output: { speakerId: string | null; volume: number }): void;

  /** The others first. Nobody while the connection isn't there. */
  participants(): readonly CallParticipant[];
  /** Those of whom something is heard. */
  remoteCount(): number;
  shares(): readonly ScreenShareInfo[];
  watchShare(key: string | null): void;
  /** Both answer how to take the picture off the element again. */
  attachVideo(identity: string, element: HTMLVideoElement): () => void;
  attachShare(key: string, element: HTMLVideoElement): () => void;
}
