/** The media room's participants and shared screens in the words of the call's state. */
import {
  ConnectionQuality,
  type Participant,
  type RemoteParticipant,
  type RemoteTrackPublication,
  type Room,
  Track,
  type TrackPublication,
} from "livekit-client";
import * as v from "valibot";
import { record } from "../../../contract/reading/record";
import type { CallParticipant, ScreenShareInfo } from "../call-state";
import { type EncryptionProofTracker, trackKey } from "./encryption-proof";

/**
 * Metadata is a string that others fill, so it must prove to be JSON with a textual userId before
 * it is used.
 */
const Metadata = v.pipe(v.string(), v.parseJson(), record({ userId: v.string() }));

/** One person may be there with several devices, and each has an identity of its own. */
function userIdOf({ metadata, identity }: Pick<Participant, "metadata" | "identity">): string {
  const read = v.safeParse(Metadata, metadata);
  // Metadata that is absent or malformed doesn't throw; the part of the identity before the first
  // dot stands in. "anna.phone" gives "anna", and an identity without a dot is taken whole.
  return read.success ? read.output.userId : (identity.split(".")[0] ?? identity);
}

/**
 * tracksOf() returns its publications in this order.
 */
const SOURCES = [
  Track.Source.Microphone,
  Track.Source.Camera,
  Track.Source.ScreenShare,
  Track.Source.ScreenShareAudio,
];

/** What a call takes in of somebody: one of each kind, however many they send. */
export function tracksOf(participant: RemoteParticipant): RemoteTrackPublication[] {
  // A source that isn't published yields an empty list, which flatMap drops, so the result holds
  // no gaps.
  return SOURCES.flatMap((source) => participant.getTrackPublication(source) ?? []);
}

/** The others first. */
function everybody({ remoteParticipants, localParticipant }: Room): Participant[] {
  return [...remoteParticipants.values(), localParticipant];
}

/**
 * The track's sid is part of the key, so a new share by the same identity gets a key of its own.
 */
export function shareKeyOf({ identity }: Participant, { trackSid }: TrackPublication): string {
  return `${identity}#${trackSid}`;
}

/** What arrives of others may be shown once it is proven to be encrypted. */
export function mayShow(
  proof: EncryptionProofTracker,
  { isLocal, identity }: Participant,
  publication: TrackPublication | undefined,
): boolean {
  // A publication can be known before its track has arrived; until then there is nothing to show,
  // and nothing to look up a proof for.
  if (!publication?.track || publication.isMuted) return false;
  // The user's own tracks come straight from the device and need no proof.
  return isLocal || proof.isProven(trackKey(identity, publication.track.mediaStreamID));
}

export function callParticipants(room: Room, proof: EncryptionProofTracker): CallParticipant[] {
  return everybody(room).map((participant) => {
    const { identity, name, isLocal, isSpeaking, isMicrophoneEnabled, connectionQuality } = participant;
    const camera = participant.getTrackPublication(Track.Source.Camera);
    const screen = participant.getTrackPublication(Track.Source.ScreenShare);
    // False for others and undefined when the user has no camera track. Only "environment", a
    // camera that faces away, turns mirroring off, so a camera that names no direction is
    // mirrored.
    const facing = isLocal && camera?.track?.mediaStreamTrack.getSettings().facingMode;
    return {
      identity,
      userId: userIdOf(participant),
      name: name || (isLocal ? "You" : "Participant"),
      isLocal,
      speaking: isSpeaking,
      micOn: isMicrophoneEnabled,
      cameraOn: mayShow(proof, participant, camera),
      screenOn: mayShow(proof, participant, screen),
      connectionWeak:
        connectionQuality === ConnectionQuality.Poor || connectionQuality === ConnectionQuality.Lost,
      e2eeProblem: proof.isFailing(identity),
      mirrored: isLocal && facing !== "environment",
    };
  });
}

export function screenShares(room: Room, proof: EncryptionProofTracker): ScreenShareInfo[] {
  return everybody(room).flatMap((participant) => {
    const { identity, name, isLocal } = participant;
    const screen = participant.getTrackPublication(Track.Source.ScreenShare);
    // Without a sid no key can be formed, so a share that is still being published is left out, as
    // is a muted one. One whose encryption isn't proven yet is listed, with ready false.
    if (!screen?.trackSid || screen.isMuted) return [];
    const share = {
      key: shareKeyOf(participant, screen),
      identity,
      userId: userIdOf(participant),
      name: name || (isLocal ? "You" : "Participant"),
      isLocal,
      withAudio: participant.getTrackPublication(Track.Source.ScreenShareAudio) !== undefined,
      ready: mayShow(proof, participant, screen),
    };
    return [share];
  });
}
