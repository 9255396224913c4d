/**
 * The one player of all voice messages: one sounds at a time, and each remembers where it stopped. A message is known by
 * the key of the view that shows it.
 */
import { useSyncExternalStore } from "react";
import type { EngineArea } from "../../application/engine/engine";
import { Listeners } from "../../application/state/listeners";

/**
 * `cycleRate` goes through these in order and then starts over; the first is also the speed at
 * rest.
 */
const VOICE_PLAYBACK_RATES = [1, 1.5, 2] as const;
type Rate = (typeof VOICE_PLAYBACK_RATES)[number];
/**
 * Bounds the map of places, which would otherwise grow with each message that was moved or left
 * midway.
 */
const MOST_REMEMBERED = 200;

export interface VoicePlaybackState {
  /** Null when nothing plays or waits. */
  key: string | null;
  /** "loading": it begins as soon as its file is there. */
  status: "idle" | "loading" | "playing" | "paused";
  positionMs: number;
  /** The same for all voice messages. */
  rate: Rate;
  failed: string | null;
}

const AT_REST: VoicePlaybackState = { key: null, status: "idle", positionMs: 0, rate: 1, failed: null };

export class VoicePlaybackStore {
  /**
   * Replaced as a whole by `set` and not changed in place, because `useSyncExternalStore` notices
   * a change by comparing objects.
   */
  private state = AT_REST;
  private element: HTMLAudioElement | null = null;
  private url: string | null = null;
  /** Where the file is to begin, until the element knows the file. */
  private jumpMs: number | null = null;
  /**
   * Grows with each start, pause, end and silencing. A `play()` that fails late compares its own
   * number with this one and keeps quiet when it is outdated.
   */
  private attempt = 0;
  /**
   * Places of messages that don't hold the player, oldest first. A place of 0 isn't stored, since
   * a missing key reads as 0.
   */
  private readonly positions = new Map<string, number>();
  private readonly listeners = new Listeners();

  constructor(private readonly makeElement: () => HTMLAudioElement) {}

  /**
   * Reads `listeners` while the instance is being built, so it has to stay below that field.
   */
  readonly subscribe = this.listeners.subscribe;

  readonly snapshot = (): VoicePlaybackState => this.state;

  /**
   * The state is asked first for the current message, because its entry in the map dates from
   * before it took the player.
   */
  positionOf(key: string): number {
    return key === this.state.key ? this.state.positionMs : (this.positions.get(key) ?? 0);
  }

  /** Without an address it waits for `provide`. */
  play(key: string, url: string | null): void {
    if (this.state.key === key && this.state.status === "playing") return;
    // Done for a new message only: the same one goes on after a pause without losing its file or
    // place.
    if (this.state.key !== key) this.switchTo(key);
    if (url) this.begin(url);
    else this.set({ status: "loading", failed: null });
  }

  provide(key: string, url: string): void {
    // An address for another message, or one that comes after the user has paused, must not start
    // any sound.
    if (this.state.key === key && this.state.status === "loading") this.begin(url);
  }

  toggle(key: string, url: string | null): void {
    const { status } = this.state;
    const isOn = this.state.key === key && (status === "playing" || status === "loading");
    if (isOn) this.pause(key);
    else this.play(key, url);
  }

  pause(key: string): void {
    if (this.state.key !== key) return;
    // Pausing makes a pending `play()` reject; the new number keeps that from being shown as a
    // failure.
    this.attempt += 1;
    this.element?.pause();
    this.set({ status: "paused" });
  }

  seek(key: string, ms: number): void {
    const positionMs = Math.max(0, ms);
    if (this.state.key !== key) {
      this.remember(key, positionMs);
      // The map isn't part of the snapshot. An empty change still makes a new state object,
      // without which the view of the moved message wouldn't render again.
      this.set({});
      return;
    }
    // Goes through `jumpMs` even when the file is known; `jump` then applies it at once, and
    // otherwise `loadedmetadata` does.
    this.jumpMs = positionMs;
    this.jump();
    this.set({ positionMs });
  }

  cycleRate(): void {
    const next = VOICE_PLAYBACK_RATES.indexOf(this.state.rate) + 1;
    // From 2, at index 2, the next index is 3, and 3 % 3 leads back to 1.
    const rate = VOICE_PLAYBACK_RATES[next % VOICE_PLAYBACK_RATES.length] ?? 1;
    if (this.element) this.element.playbackRate = rate;
    this.set({ rate });
  }

  /** The view of this message goes away. */
  release(key: string): void {
    if (this.state.key !== key) return;
    // Has to come before the state is put to rest, which sets the place to 0.
    this.remember(key, this.state.positionMs);
    this.silence();
    // The speed outlives the message; `reset`, by contrast, brings it back to 1 as well.
    this.set({ ...AT_REST, rate: this.state.rate });
  }

  reset(): void {
    this.silence();
    this.positions.clear();
    this.set(AT_REST);
  }

  /**
   * Saves the place of the message before, empties the element and takes up the new message where
   * it was left. It ends in "loading"; `play` then begins at once if it has an address.
   */
  private switchTo(key: string): void {
    const { key: before, status, positionMs } = this.state;
    if (before !== null) this.remember(before, status === "idle" ? 0 : positionMs);
    this.silence();
    const start = this.positions.get(key) ?? 0;
    // Must follow `silence`, which clears the jump.
    this.jumpMs = start;
    this.set({ key, status: "loading", positionMs: start, failed: null });
  }

  private begin(url: string): void {
    this.attempt += 1;
    const { attempt } = this;
    const element = this.element ?? this.openElement();
    // With the same address the file stays loaded, so a paused message goes on from the element's
    // own time.
    if (this.url !== url) {
      this.url = url;
      // A new address for the same message makes the element start over, so the current place is
      // kept as a jump, unless one is waiting already.
      this.jumpMs ??= this.state.positionMs;
      element.src = url;
    }
    this.jump();
    // Set again after `src`, because loading a file puts the element back to its default speed.
    element.playbackRate = this.state.rate;
    this.set({ status: "playing", failed: null });
    element.play().catch((error: unknown) => {
      if (attempt === this.attempt) this.set({ status: "paused", failed: playbackFailure(error) });
    });
  }

  private openElement(): HTMLAudioElement {
    const element = this.makeElement();
    this.element = element;
    const listen = (event: string, handle: () => void) =>
      // What an earlier file still has to say is of no interest.
      element.addEventListener(event, () => {
        // `src` reads back as an absolute address, so `url` must be given in that form: with a
        // relative one the two would differ and the events would be dropped.
        if (this.url !== null && element.src === this.url) handle();
      });
    listen("loadedmetadata", () => this.jump());
    listen("timeupdate", () => {
      // While a jump waits, the element's time is not yet the wanted one and would overwrite the
      // place on show.
      if (this.state.status === "playing" && this.jumpMs === null) {
        this.set({ positionMs: Math.round(element.currentTime * 1000) });
      }
    });
    listen("ended", () => {
      this.attempt += 1;
      // A message heard to its end begins at 0 the next time.
      if (this.state.key !== null) this.positions.delete(this.state.key);
      this.set({ status: "idle", positionMs: 0 });
    });
    listen("pause", () => {
      // The end also pauses, and says so first.
      if (this.state.status === "playing" && !element.ended) this.set({ status: "paused" });
    });
    return element;
  }

  /** An element that doesn't know its file yet would forget the place. */
  private jump(): void {
    const { element, jumpMs } = this;
    // The jump is kept here, not dropped: `loadedmetadata` calls again once the file is known.
    if (!element || jumpMs === null || element.readyState < HTMLMediaElement.HAVE_METADATA) return;
    this.jumpMs = null;
    element.currentTime = jumpMs / 1000;
  }

  private silence(): void {
    this.attempt += 1;
    // Cleared before the element is paused, so that the events this causes find no address and are
    // ignored.
    this.url = null;
    this.jumpMs = null;
    this.element?.pause();
    this.element?.removeAttribute("src");
    // After the source is removed, `load` makes the element let go of the old file.
    this.element?.load();
  }

  private remember(key: string, positionMs: number): void {
    // A map keeps the old position of a key that is set again; deleting first moves it to the end,
    // as the newest.
    this.positions.delete(key);
    if (positionMs > 0) this.positions.set(key, positionMs);
    // Deletes from the oldest end until 200 are left: with 201 entries one goes, and the next
    // round returns.
    for (const oldest of this.positions.keys()) {
      if (this.positions.size <= MOST_REMEMBERED) return;
      this.positions.delete(oldest);
    }
  }

  private set(change: Partial<VoicePlaybackState>): void {
    this.state = { ...this.state, ...change };
    this.listeners.tell();
  }
}

function playbackFailure(error: unknown): string {
  const name = error instanceof DOMException ? error.name : "";
  if (name === "NotAllowedError") return "Playback was blocked. Click play again.";
  if (name === "NotSupportedError") return "Vantro can't play this voice message.";
  return "This voice message couldn't play.";
}

/**
 * The element is made when the first message begins, not when the module is loaded.
 */
export const voicePlayer = new VoicePlaybackStore(() => new Audio());

export function useVoicePlayer(): VoicePlaybackState {
  return useSyncExternalStore(voicePlayer.subscribe, voicePlayer.snapshot);
}

/** Whoever signs in next hears and finds nothing of this account's messages. */
export const VOICE_PLAYBACK: EngineArea = {
  goLive: ({ live }) => live.addEventListener("abort", () => voicePlayer.reset()),
};
