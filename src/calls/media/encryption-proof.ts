/** Works out from the frame audit's reports whether a call is encrypted, track by track and as a whole. */
import type { CallSecurity } from "../call-state";
import type { TrackCounts } from "./frame-audit";

interface Track {
  identity: string;
  isRemote: boolean;
  isMuted: boolean;
}

/** So many frames of one report without a single verified one are no accident. */
const FAILING_FRAMES = 3;
const MOST_REMEMBERED = 2048;

export function trackKey(identity: string, trackId: string): string {
  return `${identity}|${trackId}`;
}

export class EncryptionProofTracker {
  private readonly tracks = new Map<string, Track>();
  /** A track's first report may come before the track. */
  private readonly states = new Map<string, "proven" | "failing">();
  /** Reports on these come late. */
  private readonly removed = new Set<string>();

  trackAdded(key: string, track: Track): void {
    if (this.removed.delete(key)) this.states.delete(key);
    this.tracks.set(key, track);
  }

  trackMuted(key: string, isMuted: boolean): void {
    const track = this.tracks.get(key);
    if (track) this.tracks.set(key, { ...track, isMuted });
  }

  trackRemoved(key: string): void {
    this.tracks.delete(key);
    this.states.delete(key);
    this.removed.add(key);
    const [oldest] = this.removed;
    if (this.removed.size > MOST_REMEMBERED && oldest !== undefined) this.removed.delete(oldest);
  }

  participantLeft(identity: string): void {
    for (const key of new Set([...this.tracks.keys(), ...this.states.keys()])) {
      if (key.startsWith(trackKey(identity, ""))) this.trackRemoved(key);
    }
  }

  /** The library couldn't decrypt something of this participant. */
  participantFailed(identity: string): void {
    for (const [key, track] of this.tracks) {
      if (track.isRemote && track.identity === identity) this.states.set(key, "failing");
    }
  }

  /** Answers whether the counts belong to a track that is still there. */
  audit(counts: TrackCounts): boolean {
    const { participantIdentity, trackId, frames, verified, unencrypted, injected, empty } = counts;
    const key = trackKey(participantIdentity, trackId);
    if (this.removed.has(key)) return false;
    if (verified > 0 && unencrypted === 0) this.states.set(key, "proven");
    else if (unencrypted > 0 || frames - injected - empty >= FAILING_FRAMES) this.states.set(key, "failing");
    return true;
  }

  isProven(key: string): boolean {
    return this.tracks.has(key) && this.states.get(key) === "proven";
  }

  /** Whoever sends something that isn't encrypted with the call's key. */
  isFailing(identity: string): boolean {
    return [...this.tracks].some(
      ([key, track]) => track.identity === identity && this.states.get(key) === "failing",
    );
  }

  security(): CallSecurity {
    const tracks = [...this.tracks].map(([key, track]) => ({ ...track, state: this.states.get(key) }));
    const remote = tracks.filter(({ isRemote }) => isRemote);
    if (tracks.some(({ state }) => state === "failing")) return "problem";
    const isHeard = remote.some(({ state }) => state === "proven");
    if (isHeard && tracks.every(({ isMuted, state }) => isMuted || state === "proven")) return "encrypted";
    return remote.length > 0 && remote.every(({ isMuted }) => isMuted) ? "waiting" : "verifying";
  }
}
