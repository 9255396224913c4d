/** One connection to a call's media room. Nothing unproven is heard or shown, and nothing unencrypted leaves. */
import {
  AudioPresets,
  ConnectionQuality,
  ConnectionState,
  DisconnectReason,
  ExternalE2EEKeyProvider,
  Room,
  RoomEvent,
  setLogLevel,
  Track,
  VideoQuality,
} from "livekit-client";
import type { CallJoin } from "../../../contract/conversations/call-records";
import { DeviceError, ScreenShareUnavailable } from "../call-errors";
import type { CallSession, DeviceIssues, SessionEvents, ShareOptions } from "../call-session";
import { type CallParticipant, type ScreenShareInfo, sharerOf } from "../call-state";
import { classifyDeviceError, SYSTEM_DEFAULT } from "../devices";
import { screenShareAvailability } from "../share-availability";
import type { ShareQuality } from "../share-quality";
import { FlowSampler } from "./flow-sampler";
import { CAMERA, OwnTracks } from "./own-tracks";
import { RemoteSounds } from "./remote-sounds";
import { callParticipants, mayShow, screenShares, shareKeyOf, tracksOf } from "./room-people";
import { ScreenShareSender } from "./share-sender";
import { TrackGuard } from "./track-guard";

// It tells of every step, and a console is no place for who talks to whom.
setLogLevel("warn");

const SAMPLE_EVERY_MS = 2000;

const SCREEN_SOURCES: readonly Track.Source[] = [Track.Source.ScreenShare, Track.Source.ScreenShareAudio];

/** What exists from the connection to its end. */
interface Connection {
  room: Room;
  worker: Worker;
  guard: TrackGuard;
  sharing: ScreenShareSender;
  sampler: FlowSampler;
}

export class LiveKitSession implements CallSession {
  private readonly sounds = new RemoteSounds();
  private readonly own: OwnTracks;
  private connection: Connection | null = null;
  private connecting: Promise<void> = Promise.resolve();
  /** The own devices are there, too. */
  private isComplete = false;
  private readonly closing = new AbortController();
  private hasNews = false;
  private watched: string | null = null;
  private sampling: ReturnType<typeof setInterval> | undefined;

  constructor(private readonly events: SessionEvents) {
    this.own = new OwnTracks(events);
  }

  prepare(...given: Parameters<OwnTracks["open"]>): Promise<DeviceIssues> {
    return this.own.open(...given);
  }

  connect(media: CallJoin["media"], key: string): Promise<void> {
    this.connecting = this.enter(media, key);
    return this.connecting;
  }

  private async enter({ url, token, limits }: CallJoin["media"], key: string): Promise<void> {
    const { signal } = this.closing;
    signal.throwIfAborted();
    const keyProvider = new ExternalE2EEKeyProvider();
    const { room, guard } = this.prepareConnection(keyProvider, limits?.voiceKbps);
    await keyProvider.setKey(key);
    await room.setE2EEEnabled(true);
    const { engine } = room;
    await room.connect(url, token, { autoSubscribe: false }).catch(async (error) => {
      // The library forgets what it has prepared for an attempt that the server refuses.
      engine.cleanupLossyDataStats();
      await engine.cleanupPeerConnections();
      throw error;
    });
    signal.throwIfAborted();

    room.on(RoomEvent.Disconnected, (reason) => {
      if (!signal.aborted) this.events.disconnected(reason === undefined ? null : DisconnectReason[reason]);
    });
    this.syncSubscriptions();
    guard.tellSecurity();
    await this.own.publish(room);
    signal.throwIfAborted();
    this.isComplete = true;
    this.events.audioBlocked(!room.canPlaybackAudio);
    this.sampling = setInterval(() => void this.sample(), SAMPLE_EVERY_MS);
  }

  private prepareConnection(keyProvider: ExternalE2EEKeyProvider, voiceKbps?: number): Connection {
    const { events, sounds } = this;
    const worker = new Worker(new URL("./call-e2ee.worker.ts", import.meta.url), {
      type: "module",
      name: "lyrax-call-e2ee",
    });
    const voice = voiceKbps ? { maxBitrate: voiceKbps * 1000 } : {};
    const room = new Room({
      adaptiveStream: false,
      dynacast: true,
      encryption: { keyProvider, worker },
      publishDefaults: {
        simulcast: true,
        videoCodec: "vp8",
        dtx: true,
        audioPreset: { ...AudioPresets.music, ...voice, priority: "high" },
      },
      videoCaptureDefaults: CAMERA,
      // It would leave as soon as somebody tries to close the window, which the host refuses during a call.
      disconnectOnPageLeave: false,
    });
    const changed = () => this.tellChange();
    const guard = new TrackGuard(room, sounds, { changed, security: events.security });
    // The library takes the worker's `onmessage` for itself.
    const { signal } = this.closing;
    worker.addEventListener("message", ({ data }) => guard.audit(data), { signal });
    this.listen(room);
    const sharing = new ScreenShareSender(room.localParticipant, events.shareStats);
    this.connection = { room, worker, guard, sharing, sampler: new FlowSampler(room, events) };
    return this.connection;
  }

  private listen(room: Room): void {
    const { events } = this;
    room
      .on(RoomEvent.ParticipantConnected, () => {
        events.remoteJoined();
        this.tellChange();
      })
      .on(RoomEvent.ParticipantDisconnected, () => events.remoteLeft(this.remoteCount()))
      .on(RoomEvent.TrackPublished, () => this.tellChange())
      .on(RoomEvent.TrackUnpublished, ({ source }, { name, identity }) => {
        this.tellChange();
        if (source !== Track.Source.ScreenShare) return;
        // Whoever has to connect anew lets go of all tracks: this room before it says so, and others by leaving it.
        queueMicrotask(() => {
          const isStillThere =
            room.state === ConnectionState.Connected && room.remoteParticipants.has(identity);
          if (isStillThere) events.shareEnded(name || "Someone");
        });
      })
      .on(RoomEvent.LocalTrackUnpublished, ({ source }) => {
        if (source === Track.Source.ScreenShare) events.shareStats(null);
      })
      .on(RoomEvent.ActiveSpeakersChanged, () => this.tellChange())
      .on(RoomEvent.ConnectionQualityChanged, (_, { isLocal }) => {
        this.tellChange();
        // Of a computer that went to sleep nothing comes any more, though it hasn't left.
        if (isLocal) return;
        if (this.remoteCount() === 0) events.remoteLeft(0);
        else events.remoteJoined();
      })
      .on(RoomEvent.Reconnecting, events.reconnecting)
      .on(RoomEvent.SignalReconnecting, events.reconnecting)
      .on(RoomEvent.Reconnected, () => {
        events.reconnected();
        this.tellChange();
      })
      .on(RoomEvent.AudioPlaybackStatusChanged, () => events.audioBlocked(!room.canPlaybackAudio));
  }

  async disconnect(): Promise<void> {
    if (this.closing.signal.aborted) return;
    this.closing.abort(new Error("call closed while connecting"));
    clearInterval(this.sampling);
    this.own.close();
    this.sounds.end();
    const { connection } = this;
    this.connection = null;
    if (!connection) return;
    const { room, worker } = connection;
    // The browser may still be asking the user for a camera or a screen. The library would hold on to it for a while.
    room.localParticipant.publishTrack = () => Promise.reject(this.closing.signal.reason);
    // Stopped in the middle of connecting, the library would leave half a connection behind.
    await this.connecting.catch(() => {});
    await room.dispose().finally(() => worker.terminate());
    // The library never forgets a room, and with it would keep all that listens to it.
    room.removeAllListeners();
  }

  /**
   * Once for all that happens together. A room that ends lets go of its tracks one by one before it says that it ends,
   * and nobody may take that for the user's wish.
   */
  private tellChange(): void {
    if (this.hasNews) return;
    this.hasNews = true;
    queueMicrotask(() => {
      this.hasNews = false;
      if (this.closing.signal.aborted) return;
      this.syncSubscriptions();
      this.events.changed();
    });
  }

  private async sample(): Promise<void> {
    const { connection, watched } = this;
    if (!connection) return;
    connection.guard.tellSecurity();
    await connection.sampler.sample(watched);
    if (connection === this.connection) await connection.sharing.sample(Date.now());
  }

  private syncSubscriptions(): void {
    const sharer = sharerOf(this.watched);
    for (const participant of this.connection?.room.remoteParticipants.values() ?? []) {
      for (const publication of tracksOf(participant)) {
        const isScreen = SCREEN_SOURCES.includes(publication.source);
        const isWanted = !isScreen || participant.identity === sharer;
        if (publication.isDesired !== isWanted) publication.setSubscribed(isWanted);
        if (isScreen && isWanted) publication.setVideoQuality(VideoQuality.HIGH);
      }
    }
  }

  async setMicrophone(on: boolean): Promise<void> {
    await this.own.setMicrophone(on, this.connection?.room);
  }

  async setCamera(on: boolean): Promise<void> {
    await this.own.setCamera(on, this.connection?.room);
  }

  async startShare(options: ShareOptions): Promise<void> {
    const { reason } = screenShareAvailability();
    if (reason) throw new ScreenShareUnavailable(reason);
    await this.connection?.sharing.start(options).catch(failToShare);
  }

  async stopShare(): Promise<void> {
    await this.connection?.sharing.stop().catch(failToShare);
  }

  async setShareQuality(quality: ShareQuality): Promise<void> {
    await this.connection?.sharing.setQuality(quality);
  }

  async switchDevice(kind: MediaDeviceKind, deviceId: string): Promise<void> {
    const device = kind === "videoinput" ? "camera" : "microphone";
    if (kind === "audioinput") this.own.chooseMicrophone(deviceId);
    // Not every computer has a device of that name: there a wish does what is meant.
    const isExact = deviceId !== SYSTEM_DEFAULT;
    await this.connection?.room.switchActiveDevice(kind, deviceId, isExact).catch(() => {
      throw new DeviceError(device, "failed");
    });
    if (kind === "audiooutput") this.sounds.setSpeaker(deviceId);
  }

  activeDevice(kind: MediaDeviceKind): string | null {
    if (kind === "audiooutput") return this.sounds.speakerId;
    return this.connection?.room.getActiveDevice(kind) ?? null;
  }

  async startAudio(): Promise<void> {
    await this.connection?.room.startAudio();
  }

  setDeafened(isDeafened: boolean): void {
    this.sounds.setDeafened(isDeafened);
  }

  setOutput(output: { speakerId: string | null; volume: number }): void {
    this.sounds.setOutput(output);
  }

  participants(): readonly CallParticipant[] {
    const { connection, isComplete } = this;
    // While the connection is being built, and built anew, tracks come and go by themselves.
    if (!isComplete || connection?.room.state !== "connected") return [];
    return callParticipants(connection.room, connection.guard.proof);
  }

  remoteCount(): number {
    const others = [...(this.connection?.room.remoteParticipants.values() ?? [])];
    return others.filter(({ connectionQuality }) => connectionQuality !== ConnectionQuality.Lost).length;
  }

  shares(): readonly ScreenShareInfo[] {
    const { connection } = this;
    return connection ? screenShares(connection.room, connection.guard.proof) : [];
  }

  watchShare(key: string | null): void {
    this.watched = key;
    this.events.watchStats(null);
    this.syncSubscriptions();
  }

  attachVideo(identity: string, element: HTMLVideoElement): () => void {
    return this.attach(identity, Track.Source.Camera, element);
  }

  attachShare(key: string, element: HTMLVideoElement): () => void {
    return this.attach(sharerOf(key) ?? "", Track.Source.ScreenShare, element, key);
  }

  private attach(
    identity: string,
    source: Track.Source,
    element: HTMLVideoElement,
    shareKey?: string,
  ): () => void {
    const { room, guard } = this.connection ?? {};
    const participant = room?.getParticipantByIdentity(identity);
    const publication = participant?.getTrackPublication(source);
    const track = publication?.track;
    if (!guard || !participant || !track || !mayShow(guard.proof, participant, publication)) return () => {};
    // Somebody may have begun another share since.
    if (shareKey && shareKeyOf(participant, publication) !== shareKey) return () => {};
    track.attach(element);
    return () => void track.detach(element);
  }
}

function failToShare(error: unknown): never {
  throw new DeviceError("screen", classifyDeviceError(error));
}
