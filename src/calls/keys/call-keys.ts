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

/** A call keeps its first key: nobody can put another in its place later. */
export class CallKeyStore {
  private readonly keys = new RecentCalls<CallKey>();

  get(callId: string): CallKey | null {
    return this.keys.get(callId) ?? null;
  }

  accept(key: CallKey): "accepted" | "duplicate" | "malformed" {
    if (!isCallKey(key.key)) return "malformed";
    if (this.keys.has(key.callId)) return "duplicate";
    this.keys.set(key.callId, { ...key });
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
    const now = Date.now();
    const firstMiss = this.firstMisses.get(callId) ?? now;
    this.firstMisses.set(callId, firstMiss);
    return now - firstMiss >= GRACE_MS && mayRepeat(this.requests, callId, now);
  }

  shouldAnswer(callId: string): boolean {
    return mayRepeat(this.answers, callId, Date.now());
  }
}

function mayRepeat(times: RecentCalls<number>, callId: string, now: number): boolean {
  if (now - (times.get(callId) ?? Number.NEGATIVE_INFINITY) < INTERVAL_MS) return false;
  times.set(callId, now);
  return true;
}
