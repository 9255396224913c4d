/**
 * What the service tells of things by their id, such as a community's roles by the community's: asked for once, however
 * many screens show it, and again when it may have changed. Whoever shows it gets the newest by themselves, and the last
 * answer until then; what nobody shows waits until somebody asks.
 *
 *     const roles = serviceCache({ load: fetchCommunityRoles, follows: "communitiesRev" });
 *     export const useCommunityRoles = (orgId: string | null) => useServed(roles, orgId);
 */
import { ApiError } from "../api/api";
import { SharedLoad, TOLD_TOGETHER_MS } from "../engine/connection/shared-load";
import { type Engine, engineMemory } from "../engine/engine";
import { errorMessageOr } from "../readable-error";
import type { Revision } from "./app-state";
import { Listeners } from "./listeners";
import { keepUnchanged } from "./unchanged";

const TRY_AGAIN_AFTER = 10_000;

export interface Served<Value> {
  /** The last answer; null before the first one. */
  readonly value: Value | null;
  /** Why there is no newer one. */
  readonly error: string | null;
}

export const NOTHING_SERVED: Served<never> = { value: null, error: null };

interface Source<Value> {
  load(engine: Engine, key: string): Promise<Value>;
  /** Tells when any of it may have changed. */
  follows: Revision;
  /** However often it changes, each is asked for once in this time, and anew by who comes later. */
  freshMs?: number | ((value: Value) => number | undefined);
}

interface Entry<Value> {
  served: Served<Value>;
  readonly asking: SharedLoad<Value>;
  answer: Promise<Value> | null;
  /** Times of `performance.now()`. What has failed was never asked. */
  askedAt: number;
  changedAt: number;
  followers: number;
  timer?: ReturnType<typeof setTimeout>;
}

export function serviceCache<Value>(source: Source<Value>): (engine: Engine) => ServiceCache<Value> {
  return engineMemory((engine) => new ServiceCache(engine, source));
}

export class ServiceCache<Value> {
  private readonly entries = new Map<string, Entry<Value>>();
  private readonly listeners = new Listeners();
  private revision = 0;
  private isOnline = false;

  readonly subscribe = this.listeners.subscribe;

  constructor(
    private readonly engine: Engine,
    private readonly source: Source<Value>,
  ) {
    this.heedState();
    engine.state.subscribe(() => this.heedState());
  }

  /** The same record until there is another answer. */
  get(key: string): Served<Value> {
    return this.entries.get(key)?.served ?? NOTHING_SERVED;
  }

  /** What is known of it now, or else the service's answer. */
  fetch(key: string): Promise<Value> {
    const entry = this.entryOf(key);
    return entry.answer && !this.isOld(entry) ? entry.answer : ask(entry);
  }

  /** After a change made on the service. */
  reload(key: string): Promise<Value> {
    return ask(this.entryOf(key));
  }

  /** The same, but it never fails: whoever shows the value tells how it went. */
  async refresh(key: string): Promise<void> {
    await this.reload(key).catch(() => {});
  }

  /** Keeps it current until the answered function is called. */
  follow(key: string, listener: () => void): () => void {
    const entry = this.entryOf(key);
    const stop = this.listeners.subscribe(listener);
    entry.followers += 1;
    if (this.isOld(entry)) void ask(entry);
    else this.renew(entry);
    return () => {
      stop();
      entry.followers -= 1;
      if (entry.followers === 0) clearTimeout(entry.timer);
    };
  }

  /** It may have changed. */
  markStale(key: string): void {
    const entry = this.entries.get(key);
    if (!entry) return;
    entry.changedAt = performance.now();
    this.renew(entry);
  }

  private heedState(): void {
    const { connection, [this.source.follows]: revision } = this.engine.state.get();
    const isOnline = connection === "online";
    // With the connection comes another try for what has failed.
    const hasNews = revision !== this.revision || (isOnline && !this.isOnline);
    this.revision = revision;
    this.isOnline = isOnline;
    if (hasNews) for (const entry of this.entries.values()) this.renew(entry);
  }

  private isStale({ askedAt, changedAt }: Entry<Value>): boolean {
    return askedAt <= Math.max(changedAt, this.revision);
  }

  private freshTime({ served }: Entry<Value>): number | undefined {
    const { freshMs } = this.source;
    if (typeof freshMs !== "function") return freshMs;
    return served.value === null ? undefined : freshMs(served.value);
  }

  private isOld(entry: Entry<Value>): boolean {
    const freshMs = this.freshTime(entry);
    return freshMs === undefined ? this.isStale(entry) : performance.now() - entry.askedAt >= freshMs;
  }

  private renew(entry: Entry<Value>): void {
    const freshMs = this.freshTime(entry) ?? 0;
    if (this.isStale(entry)) this.askIn(entry, entry.askedAt + freshMs - performance.now());
  }

  private askIn(entry: Entry<Value>, wait: number): void {
    clearTimeout(entry.timer);
    if (entry.followers === 0) return;
    if (wait <= 0) askAgain(entry);
    else entry.timer = setTimeout(() => askAgain(entry), wait);
  }

  private entryOf(key: string): Entry<Value> {
    const known = this.entries.get(key);
    if (known) return known;
    const entry: Entry<Value> = {
      served: NOTHING_SERVED,
      asking: new SharedLoad(() => this.load(key, entry), TOLD_TOGETHER_MS),
      answer: null,
      askedAt: Number.NEGATIVE_INFINITY,
      changedAt: 0,
      followers: 0,
    };
    this.entries.set(key, entry);
    return entry;
  }

  private async load(key: string, entry: Entry<Value>): Promise<Value> {
    entry.askedAt = performance.now();
    try {
      const value = keepUnchanged(entry.served.value, await this.source.load(this.engine, key));
      this.serve(entry, { value, error: null });
      return value;
    } catch (failure) {
      entry.askedAt = Number.NEGATIVE_INFINITY;
      const error = errorMessageOr(failure, "Couldn't load this. Try again.");
      this.serve(entry, { ...entry.served, error });
      if (this.isOnline && failure instanceof ApiError && failure.isTransient) {
        this.askIn(entry, failure.retryAfterMs ?? TRY_AGAIN_AFTER);
      }
      throw failure;
    }
  }

  private serve(entry: Entry<Value>, served: Served<Value>): void {
    entry.served = served;
    this.listeners.tell();
  }
}

/** A failure is served with what was known before. */
function ask<Value>(entry: Entry<Value>): Promise<Value> {
  return noteAnswer(entry, entry.answer ? entry.asking.again() : entry.asking.join());
}

/** For whoever still shows it, after a change that the service tells of. */
function askAgain<Value>(entry: Entry<Value>): void {
  void noteAnswer(entry, entry.answer ? entry.asking.told() : entry.asking.join());
}

function noteAnswer<Value>(entry: Entry<Value>, answer: Promise<Value>): Promise<Value> {
  clearTimeout(entry.timer);
  entry.answer = answer;
  answer.catch(() => {});
  return answer;
}
