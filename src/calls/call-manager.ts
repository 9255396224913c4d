/**
 * The one call of this device: its state, which nobody else writes, and all that ends with it. What one can do in a call
 * stands in functions over it, each in a file of its subject.
 */
import { beginBusy } from "../application/busy";
import { type Engine, engineMemory } from "../application/engine/engine";
import { SerialChains } from "../application/engine/serial-chains";
import { getPreferences } from "../application/preferences/prefs";
import { CallSupersededError } from "./call-errors";
import type { CallSession } from "./call-session";
import { type CallState, IDLE_CALL_STATE } from "./call-state";
import { CallKeyStore, KeyRequestPacer } from "./keys/call-keys";
import { RecentCalls } from "./recent-calls";
import { Ringtone } from "./ringtone";

type Timer = "reset" | "peer";

export const callManager = engineMemory((engine) => new CallManager(engine));

type CallPlace = Pick<CallState, "callId" | "conversationId" | "voiceRoom">;

/** A voice room that was empty for a moment has another call. */
export const placeOf = ({ callId, conversationId, voiceRoom }: CallPlace) =>
  voiceRoom ? conversationId : callId;

export class CallManager {
  readonly keys = new CallKeyStore();
  readonly pacer = new KeyRequestPacer();
  /** Calls that have rung or been joined here, and don't ring again. */
  readonly handled = new RecentCalls<true>();
  readonly ringtone = new Ringtone(() => getPreferences().callRingtone);

  session: CallSession | null = null;
  /** This device began the call. */
  isOwn = false;
  isRejoining = false;
  /** When this device was last known to be in the call. */
  lastThere = 0;
  /** Whether the microphone was on when the user turned all sound off. */
  wasMicrophoneOn = false;
  /** What was off when a connection was lost for good, for whoever comes back by hand: nobody hears them who didn't before. */
  silence: { place: string | null; muted: boolean; deafened: boolean; cameraOff: boolean } | null = null;
  /** The user's changes to microphone and camera, one after another. */
  deviceChanges = new SerialChains();
  /** What the service tells of the call that it is being asked for: its answer, with the call's id, can come later. */
  earlyNews: (() => void)[] = [];

  private period = new AbortController();
  private readonly timers = new Map<Timer, ReturnType<typeof setTimeout>>();
  private endBusy: (() => void) | null = null;

  constructor(readonly engine: Engine) {}

  get call(): CallState {
    return this.engine.state.get().call;
  }

  /** Ends with the present call. Whatever waits for something compares it afterwards. */
  get turn(): AbortSignal {
    return this.period.signal;
  }

  /** The last moments of a call that has ended hold up nobody. */
  get isFree(): boolean {
    return this.call.phase === "idle" || this.call.phase === "ended";
  }

  /** Null for whoever comes into this call as into any other. */
  silenceIn(call: CallPlace): CallManager["silence"] {
    return this.silence?.place === placeOf(call) ? this.silence : null;
  }

  /** Ends whatever was before, without telling the service. */
  begin(call: CallState): AbortSignal {
    this.period.abort(new CallSupersededError());
    this.period = new AbortController();
    for (const timer of this.timers.values()) clearTimeout(timer);
    this.timers.clear();
    this.ringtone.stop();
    this.dropSession();
    this.isOwn = false;
    this.isRejoining = false;
    this.lastThere = Date.now();
    this.deviceChanges = new SerialChains();
    this.earlyNews = [];
    const isGoing = call.phase === "outgoing" || call.phase === "connecting";
    this.write({ ...call, failure: isGoing ? null : (call.failure ?? this.call.failure) });
    return this.turn;
  }

  patch(change: Partial<CallState>): void {
    const { call } = this;
    const names = Object.keys(change) as (keyof CallState)[];
    if (names.some((name) => !Object.is(change[name], call[name]))) this.write({ ...call, ...change });
  }

  private write(call: CallState): void {
    this.engine.state.update((state) => ({ ...state, call }));
    // While somebody calls or is called, the host doesn't let the app end without asking.
    if (call.phase !== "idle") this.endBusy ??= beginBusy();
    else {
      this.endBusy?.();
      this.endBusy = null;
    }
  }

  dropSession(): void {
    const { session } = this;
    this.session = null;
    // Nothing of it is left in the page, and the media server notices who has gone.
    session?.disconnect().catch(() => {});
  }

  /** Unless the call ends first, or it is cancelled. */
  later(name: Timer, milliseconds: number, action: () => void): void {
    this.cancel(name);
    this.timers.set(
      name,
      setTimeout(() => {
        this.timers.delete(name);
        action();
      }, milliseconds),
    );
  }

  isWaiting(name: Timer): boolean {
    return this.timers.has(name);
  }

  cancel(name: Timer): void {
    clearTimeout(this.timers.get(name));
    this.timers.delete(name);
  }

  /** The account has stopped. */
  stop(): void {
    this.keys.clear();
    this.begin(IDLE_CALL_STATE);
    this.patch({ failure: null });
  }
}

/** Fails with the signal's reason as soon as it ends. */
export function pause(milliseconds: number, signal: AbortSignal): Promise<void> {
  signal.throwIfAborted();
  return new Promise((resolve, reject) => {
    const giveUp = () => {
      clearTimeout(timer);
      reject(signal.reason);
    };
    const timer = setTimeout(() => {
      signal.removeEventListener("abort", giveUp);
      resolve();
    }, milliseconds);
    signal.addEventListener("abort", giveUp, { once: true });
  });
}
