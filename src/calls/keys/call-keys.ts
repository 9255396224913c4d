/** The keys that encrypt what calls carry, and how often devices may ask each other for one. */
import { fromBase64, toBase64 } from "../../../contract/crypto/bytes";
import { RecentCalls } from "../recent-calls";

const KEY_BYTES = 32;
/** A key is mostly on its way already when a call is joined. */
const GRACE_MS = 1500;
const INTERVAL_MS = 5000;

export interface CallKey {
  callId: string;
  conversationId: string;
  /** Whose device made or sent it. */
  fromUserId: string;
  /** Base64. */
  key: string;
}

export function makeCallKey(): string {
  return toBase64(crypto.getRandomValues(new Uint8Array(KEY_BYTES)));
}

/** A call keeps its first key as long as that fits: nobody can put another in its place by sending it. */
export class CallKeyStore {
  private readonly keys = new RecentCalls<CallKey>();
  private readonly waiting: (() => void)[] = [];

  get(callId: string): CallKey | null {
    return this.keys.get(callId) ?? null;
  }

  /** Settles when another call has got its key. */
  arrival(): Promise<void> {
    return new Promise((resolve) => this.waiting.push(resolve));
  }

  accept(key: CallKey): "accepted" | "duplicate" | "malformed" {
    if (!isCallKey(key.key)) return "malformed";
    if (this.keys.has(key.callId)) return "duplicate";
    this.keys.set(key.callId, { ...key });
    for (const tell of this.waiting.splice(0)) tell();
    return "accepted";
  }

  drop(callId: string): void {
    this.keys.delete(callId);
  }

  clear(): void {
    this.keys.clear();
  }
}

function isCallKey(text: string): boolean {
  try {
    return fromBase64(text).length === KEY_BYTES;
  } catch {
    return false;
  }
}

export class KeyRequestPacer {
  private readonly firstMisses = new RecentCalls<number>();
  private readonly requests = new RecentCalls<number>();
  private readonly answers = new RecentCalls<number>();

  /** For a call whose key is missing. */
  shouldRequest(callId: string): boolean {
    if (this.untilRequest(callId) > 0) return false;
    this.requests.set(callId, Date.now());
    return true;
  }

  /** The milliseconds before a missing key may be asked for. */
  untilRequest(callId: string): number {
    const now = Date.now();
    const firstMiss = this.firstMisses.get(callId) ?? now;
    this.firstMisses.set(callId, firstMiss);
    return Math.max(firstMiss + GRACE_MS, mayRepeatAt(this.requests, callId)) - now;
  }

  shouldAnswer(callId: string): boolean {
    const now = Date.now();
    if (now < mayRepeatAt(this.answers, callId)) return false;
    this.answers.set(callId, now);
    return true;
  }
}

function mayRepeatAt(times: RecentCalls<number>, callId: string): number {
  return (times.get(callId) ?? Number.NEGATIVE_INFINITY) + INTERVAL_MS;
}
