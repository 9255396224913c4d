/** The user's microphone and camera: opened before a call needs them, and closed with it. */
import type { TrackSource } from "@livekit/protocol";
import {
  type AudioCaptureOptions,
  type CreateLocalTracksOptions,
  createLocalTracks,
  type LocalParticipant,
  type LocalTrack,
  type LocalTrackPublication,
  type Room,
  RoomEvent,
  Track,
  TrackEvent,
  VideoPresets,
} from "livekit-client";
import { DeviceError } from "../call-errors";
import type { DeviceIssues, SessionEvents } from "../call-session";
import type { DeviceIssue } from "../call-state";
import {
  classifyDeviceError,
  type MicrophoneOptions,
  microphoneConstraints,
  SYSTEM_DEFAULT,
} from "../devices";

/**
 * Shared by open() and setCamera(), so that a camera turned on later asks for the same picture as
 * one opened beforehand.
 */
export const CAMERA = { resolution: VideoPresets.h720.resolution };

type Device = "microphone" | "camera";

/**
 * Sources missing here, such as a shared screen, give undefined: a muted one is then never
 * reported as a lost device.
 */
const DEVICES = new Map<Track.Source, Device>([
  [Track.Source.Microphone, "microphone"],
  [Track.Source.Camera, "camera"],
]);

/** By these numbers the media server names what may be sent. */
const SOURCES: Record<Device, TrackSource> = { camera: 1, microphone: 2 };

/**
 * Tracks live here in two stages. Until publish() they wait in prepared and are muted or stopped
 * directly; afterwards the room's own participant switches them, through change().
 */
export class OwnTracks {
  private microphone: AudioCaptureOptions = {};
  /**
   * Whatever add() opens stays listed, even after it has been sent or stopped, so that close()
   * reaches it.
   */
  private readonly opened: LocalTrack[] = [];
  /** These aren't sent yet. */
  private prepared: LocalTrack[] = [];
  /**
   * Resolved from the start, so change() can wait for it even when nothing has been published.
   */
  private publishing: Promise<unknown> = Promise.resolve();
  private isClosed = false;
  /** Their device has been unplugged. The library looks for another, and mutes the track where there is none. */
  private readonly gone = new WeakSet<Track>();
  /**
   * Kept as fields because off() must be given the very function that on() was given.
   */
  private readonly noteGone = (track: Track) => void this.gone.add(track);
  private readonly noteBack = (track: Track) => void this.gone.delete(track);

  constructor(private readonly events: Pick<SessionEvents, "deviceLost" | "speaking">) {}

  async open(wanted: Record<Device, boolean>, options: MicrophoneOptions): Promise<DeviceIssues> {
    this.microphone = microphoneConstraints(options);
    const audio = this.microphone;
    // Together they are one question to the user.
    if (wanted.microphone && wanted.camera && (await this.add({ audio, video: CAMERA })) === null) {
      return { microphone: null, camera: null };
    }
    // Reached also when the joint request failed. Asking for each device alone shows which one is
    // at fault: with a working microphone and no camera, the microphone still opens and only the
    // camera gets an issue.
    return {
      microphone: wanted.microphone ? await this.add({ audio }) : null,
      camera: wanted.camera ? await this.add({ video: CAMERA }) : null,
    };
  }

  private async add(devices: CreateLocalTracksOptions): Promise<DeviceIssue | null> {
    try {
      const tracks = await createLocalTracks(devices);
      // Both lists are filled before isClosed is looked at; otherwise close() would miss tracks
      // that arrive late, and their device would stay on.
      this.opened.push(...tracks);
      this.prepared.push(...tracks);
      // The user was asked for too long.
      if (this.isClosed) this.close();
      return null;
    } catch (error) {
      return classifyDeviceError(error);
    }
  }

  /** For a microphone that couldn't be opened so far. */
  chooseMicrophone(deviceId: string): void {
    // Changes only the stored options, which the next setMicrophone() hands over once no audio
    // track is waiting. Undefined leaves the choice to the system, while exact refuses any other
    // device.
    this.microphone = {
      ...this.microphone,
      deviceId: deviceId === SYSTEM_DEFAULT ? undefined : { exact: deviceId },
    };
  }

  close(): void {
    this.isClosed = true;
    for (const track of this.opened) track.stop();
  }

  /** Sends what has been opened, as far as the service allows it. */
  async publish(room: Room): Promise<void> {
    // The listeners must be in place before the first track goes out, or its LocalTrackPublished
    // event would pass unheard and its unplugging would never be noted.
    this.watch(room);
    const { localParticipant } = room;
    const allowed = this.prepared.filter((track) => mayPublish(localParticipant, track.source));
    // What may not be sent is stopped at once, which frees the device.
    for (const track of this.prepared) if (!allowed.includes(track)) track.stop();
    // Emptied in the same turn in which publishing is set, so a switch that comes now finds
    // nothing waiting and goes through change(), which waits for the sending to end.
    this.prepared = [];
    this.publishing = Promise.all(
      allowed.map((track) => localParticipant.publishTrack(track, { simulcast: track.kind === "video" })),
    );
    await this.publishing;
  }

  private watch(room: Room): void {
    const { localParticipant } = room;
    const tellRights = () => {
      // Three outcomes: "allowed" when the microphone may be sent, "silenced" when something may
      // be sent but not the microphone, "none" when nothing may. Permissions that aren't known yet
      // count as granted.
      const hasRight = localParticipant.permissions?.canPublish ?? true;
      const isHeard = mayPublish(localParticipant, Track.Source.Microphone);
      this.events.speaking(isHeard ? "allowed" : hasRight ? "silenced" : "none");
    };
    // The event below tells only of changes, so the present rights are told once here.
    tellRights();
    room
      .on(RoomEvent.ParticipantPermissionsChanged, (_, { isLocal }) => {
        if (isLocal) tellRights();
      })
      .on(RoomEvent.LocalTrackPublished, ({ track }: LocalTrackPublication) => {
        // The same track comes again after a lost connection.
        track?.off(TrackEvent.Ended, this.noteGone).on(TrackEvent.Ended, this.noteGone);
        track?.off(TrackEvent.Restarted, this.noteBack).on(TrackEvent.Restarted, this.noteBack);
      })
      .on(RoomEvent.TrackMuted, ({ track, source }) => {
        const device = DEVICES.get(source);
        // delete() is true only for a track noted as gone. Muting by the user therefore reports
        // nothing, and one unplugging is reported once.
        if (track && device && this.gone.delete(track)) this.events.deviceLost(device);
      });
  }

  async setMicrophone(on: boolean, room?: Room): Promise<void> {
    const waiting = this.prepared.find(({ kind }) => kind === Track.Kind.Audio);
    if (waiting) await (on ? waiting.unmute() : waiting.mute());
    else await this.change("microphone", room, (own) => own.setMicrophoneEnabled(on, this.microphone));
  }

  async setCamera(on: boolean, room?: Room): Promise<void> {
    const waiting = this.prepared.find(({ kind }) => kind === Track.Kind.Video);
    // A waiting camera that is to be on needs nothing more: publish() will send it.
    if (!waiting) await this.change("camera", room, (own) => own.setCameraEnabled(on, CAMERA));
    else if (!on) {
      // Unlike the microphone, which is only muted, a waiting camera is given up, so that
      // publish() doesn't send it. Turning it on again goes through change() and needs a room.
      waiting.stop();
      this.prepared = this.prepared.filter((track) => track !== waiting);
    }
  }

  private async change(
    device: Device,
    room: Room | undefined,
    change: (own: LocalParticipant) => Promise<unknown>,
  ): Promise<void> {
    // Whoever has asked for this publishing hears of its failure.
    await this.publishing.catch(() => {});
    // Looked at after the wait, because close() may have been called meanwhile and no device may
    // be opened after it.
    if (!room || this.isClosed) return;
    await change(room.localParticipant).catch((error) => {
      throw new DeviceError(device, classifyDeviceError(error));
    });
  }
}

function mayPublish({ permissions }: LocalParticipant, source: Track.Source): boolean {
  // Missing permissions count as full rights. With canPublishSources [2] the microphone passes and
  // the camera, number 1, doesn't.
  const { canPublish = true, canPublishSources = [] } = permissions ?? {};
  const device = DEVICES.get(source);
  // No sources stand for all of them.
  const isNamed = canPublishSources.length === 0 || (device && canPublishSources.includes(SOURCES[device]));
  // For a source without a device isNamed can be undefined; the comparison makes that a refusal.
  return canPublish && isNamed === true;
}
