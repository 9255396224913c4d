/** Calls' media without devices or a network: the sessions of one test meet in rooms of its process. */
import { vi } from "vitest";
import type { CallJoin } from "../../../contract/conversations/call-records";
import type { CallSession, DeviceIssues, SessionEvents, ShareOptions } from "../call-session";
import type { CallParticipant, ScreenShareInfo } from "../call-state";

/** Makes the test's page one that can hold calls. */
export function supportCalls(): void {
  vi.stubGlobal("RTCPeerConnection", class {});
  vi.stubGlobal("RTCRtpScriptTransform", class {});
  vi.stubGlobal("Worker", class {});
  vi.stubGlobal("isSecureContext", true);
  Object.defineProperty(navigator, "mediaDevices", { configurable: true, value: { getUserMedia: () => {} } });
}

/** What the next sessions find. */
export const mediaRoom = {
  devices: { microphone: null, camera: null } as DeviceIssues | Promise<DeviceIssues>,
  /** Null is a media server that answers. */
  refusal: null as Error | null,
  /** Whether screens have a sound that can be shared. */
  sharesSound: true,
  /** The oldest first, those that are over included. */
  sessions: [] as TestSession[],
  clear() {
    mediaRoom.devices = { microphone: null, camera: null };
    mediaRoom.refusal = null;
    mediaRoom.sharesSound = true;
    mediaRoom.sessions = [];
  },
  /** The newest one. */
  last(): TestSession {
    const session = mediaRoom.sessions.at(-1);
    if (!session) throw new Error("Nobody has opened a session");
    return session;
  },
};

export const openTestSession = (events: SessionEvents): CallSession => new TestSession(events);

export class TestSession implements CallSession {
  room: string | null = null;
  key: string | null = null;
  isOver = false;
  isDeafened = false;
  camera = false;
  sharing = false;
  sharingSound = false;
  watched: string | null = null;
  /** Whether the microphone was ever on while others could hear it. */
  wasHeard = false;
  private microphone = false;
  private readonly id = `device-${mediaRoom.sessions.length}`;

  constructor(private readonly events: SessionEvents) {
    mediaRoom.sessions.push(this);
  }

  private others(): TestSession[] {
    return mediaRoom.sessions.filter((other) => other !== this && other.room && other.room === this.room);
  }

  private tell(): void {
    if (this.room && this.microphone) this.wasHeard = true;
    for (const session of [this, ...this.others()]) session.events.changed();
  }

  async prepare(wanted: { microphone: boolean; camera: boolean }): Promise<DeviceIssues> {
    const devices = await mediaRoom.devices;
    this.microphone = wanted.microphone && devices.microphone === null;
    this.camera = wanted.camera && devices.camera === null;
    return devices;
  }

  async connect({ room }: CallJoin["media"], key: string): Promise<void> {
    if (mediaRoom.refusal) throw mediaRoom.refusal;
    this.room = room;
    this.key = key;
    for (const other of this.others()) other.events.remoteJoined();
    this.tell();
  }

  async disconnect(): Promise<void> {
    this.isOver = true;
    this.leave();
  }

  /** A moderator changes who may speak. */
  allow(right: Parameters<SessionEvents["speaking"]>[0]): void {
    this.events.speaking(right);
  }

  /** The media server ends the connection. */
  lose(reason: string | null): void {
    this.leave();
    this.events.disconnected(reason);
  }

  private leave(): void {
    const others = this.others();
    this.room = null;
    for (const other of others) other.events.remoteLeft(other.remoteCount());
    for (const other of others) other.events.changed();
  }

  async setMicrophone(on: boolean): Promise<void> {
    this.microphone = on;
    this.tell();
  }

  async setCamera(on: boolean): Promise<void> {
    this.camera = on;
    this.tell();
  }

  async startShare({ audio }: ShareOptions): Promise<void> {
    this.sharing = true;
    this.sharingSound = audio && mediaRoom.sharesSound;
    this.tell();
  }

  async stopShare(): Promise<void> {
    this.sharing = false;
    this.tell();
  }

  async setShareQuality(): Promise<void> {}
  async switchDevice(): Promise<void> {}
  activeDevice = () => null;
  async startAudio(): Promise<void> {}
  setOutput(): void {}

  setDeafened(isDeafened: boolean): void {
    this.isDeafened = isDeafened;
  }

  remoteCount(): number {
    return this.others().length;
  }

  participants(): CallParticipant[] {
    return this.room ? [...this.others(), this].map((session) => session.describe(session === this)) : [];
  }

  private describe(isLocal: boolean): CallParticipant {
    const { id: identity, microphone: micOn, camera: cameraOn, sharing: screenOn } = this;
    const quiet = { speaking: false, connectionWeak: false, e2eeProblem: false, mirrored: false };
    return { identity, userId: identity, name: identity, isLocal, micOn, cameraOn, screenOn, ...quiet };
  }

  shares(): ScreenShareInfo[] {
    return [...this.others(), this]
      .filter(({ sharing }) => sharing)
      .map(({ id, sharingSound: withAudio }) => {
        const isLocal = id === this.id;
        return { key: `${id}#1`, identity: id, userId: id, name: id, isLocal, withAudio, ready: true };
      });
  }

  watchShare(key: string | null): void {
    this.watched = key;
  }

  attachVideo = () => () => {};
  attachShare = () => () => {};
}
