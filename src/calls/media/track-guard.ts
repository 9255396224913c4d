/** Lets nothing of a call's room be heard or shown before it is proven to be encrypted, and says how the call stands. */
import {
  type LocalTrackPublication,
  type Participant,
  type RemoteTrack,
  type Room,
  RoomEvent,
  Track,
  type TrackPublication,
} from "livekit-client";
import type { SessionEvents } from "../call-session";
import type { CallSecurity } from "../call-state";
import { EncryptionProofTracker, trackKey } from "./encryption-proof";
import { isFrameAuditReport } from "./frame-audit";
import type { RemoteSounds } from "./remote-sounds";
import { tracksOf } from "./room-people";

/** So long it may take until a track that has just begun is proven. */
const PROOF_TAKES_MS = 1500;

const keyOf = ({ identity }: Participant, track: Track) => trackKey(identity, track.mediaStreamID);

export class TrackGuard {
  readonly proof = new EncryptionProofTracker();
  private security: CallSecurity = "verifying";
  private provenUntil = 0;

  constructor(
    private readonly room: Room,
    private readonly sounds: RemoteSounds,
    private readonly events: Pick<SessionEvents, "changed" | "security">,
  ) {
    room
      .on(RoomEvent.TrackSubscribed, (track, publication, participant) =>
        this.add(publication, participant, track),
      )
      .on(RoomEvent.TrackUnsubscribed, (track, _, participant) => this.remove(track, participant))
      .on(RoomEvent.LocalTrackPublished, (publication, participant) => this.add(publication, participant))
      .on(RoomEvent.LocalTrackUnpublished, ({ track }: LocalTrackPublication, participant) => {
        if (track) this.remove(track, participant);
      })
      .on(RoomEvent.TrackMuted, (publication, participant) => this.setMuted(publication, participant))
      .on(RoomEvent.TrackUnmuted, (publication, participant) => this.setMuted(publication, participant))
      .on(RoomEvent.ParticipantDisconnected, ({ identity }) => {
        this.proof.participantLeft(identity);
        this.tell();
      })
      .on(RoomEvent.EncryptionError, (_, participant) => {
        if (!participant || participant.isLocal) return;
        this.proof.participantFailed(participant.identity);
        this.tell();
      });
  }

  /** Hears what the frame audit reports, among other messages of the library's worker. */
  audit(message: unknown): void {
    if (!isFrameAuditReport(message)) return;
    const accepted = message.data.tracks.filter((counts) => this.proof.audit(counts));
    if (accepted.length === 0) return;
    this.sounds.playProven((key) => this.proof.isProven(key));
    this.tell();
  }

  private add(publication: TrackPublication, participant: Participant, sound?: RemoteTrack): void {
    const { track, isMuted } = publication;
    if (!track) return;
    const { identity, isLocal } = participant;
    this.proof.trackAdded(keyOf(participant, track), { identity, isRemote: !isLocal, isMuted });
    if (sound?.kind === Track.Kind.Audio) this.sounds.add(keyOf(participant, sound), sound);
    this.tell();
  }

  private remove(track: Track, participant: Participant): void {
    this.sounds.remove(keyOf(participant, track));
    this.proof.trackRemoved(keyOf(participant, track));
    this.tell();
  }

  private setMuted({ track, isMuted }: TrackPublication, participant: Participant): void {
    if (track) this.proof.trackMuted(keyOf(participant, track), isMuted);
    this.tell();
  }

  private tell(): void {
    this.tellSecurity();
    this.events.changed();
  }

  tellSecurity(): void {
    const security = this.judge();
    const now = Date.now();
    if (security === "encrypted") this.provenUntil = now + PROOF_TAKES_MS;
    // Every new track would make the display flicker, though nobody hears or sees it yet.
    if (security === "verifying" && this.security === "encrypted" && now < this.provenUntil) return;
    if (security === this.security) return;
    this.security = security;
    this.events.security(security);
  }

  private judge(): CallSecurity {
    const security = this.proof.security();
    const publications = [...this.room.remoteParticipants.values()].flatMap(tracksOf);
    // Also when nobody else is there: then there is nothing to check yet.
    const isSilent = publications.every(({ isMuted }) => isMuted);
    return security === "verifying" && isSilent ? "waiting" : security;
  }
}
