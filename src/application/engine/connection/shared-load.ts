/** A change is often told several times at once: by the answer to it, and by the service's frames. */
export const TOLD_TOGETHER_MS = 100;

/** So many changes that others tell of are looked at as they come. When they don't end, the next look waits. */
const LOOKS_AT_ONCE = 4;
const LOOKS_APART_MS = 3000;

/**
 * A load that never runs twice at the same time. `join` is for whoever only wants current data: it shares the load
 * that is under way. `again` is for whoever has just changed something: a load that began before it may bring the old
 * data, so another one follows it. `told` is the same for the changes that the service tells of, of which there can be
 * thousands. All who ask for it within the pause share it.
 */
export class SharedLoad<Answer = void> {
  private running: Promise<Answer> | null = null;
  private next: Promise<Answer> | null = null;
  /** It comes after no more than the usual pause. */
  private isSoon = false;
  private endPause = () => {};
  /** As if each look had taken its time. */
  private looksUntil = 0;

  constructor(
    private readonly load: () => Promise<Answer>,
    private readonly pauseMs = 0,
  ) {}

  join(): Promise<Answer> {
    return this.next ?? this.running ?? this.run();
  }

  again(): Promise<Answer> {
    // Whoever has changed something themselves doesn't wait for the crowd.
    if (this.next && !this.isSoon) {
      this.isSoon = true;
      setTimeout(this.endPause, this.pauseMs);
    }
    return this.next ?? this.runAfter(this.pauseMs);
  }

  told(): Promise<Answer> {
    return this.next ?? this.runAfter(Math.max(this.pauseMs, this.untilNextLook()));
  }

  private untilNextLook(): number {
    const now = performance.now();
    const begun = Math.max(this.looksUntil, now);
    this.looksUntil = begun + LOOKS_APART_MS;
    return begun - now - (LOOKS_AT_ONCE - 1) * LOOKS_APART_MS;
  }

  private runAfter(pauseMs: number): Promise<Answer> {
    if (!this.running && pauseMs === 0) return this.run();
    this.isSoon = pauseMs <= this.pauseMs;
    this.next = this.follow(pauseMs);
    return this.next;
  }

  private async follow(pauseMs: number): Promise<Answer> {
    if (pauseMs > 0) {
      await new Promise<void>((resolve) => {
        this.endPause = resolve;
        setTimeout(resolve, pauseMs);
      });
    }
    await this.running?.catch(() => {});
    return this.run();
  }

  private run(): Promise<Answer> {
    this.next = null;
    const run = this.load().finally(() => {
      if (this.running === run) this.running = null;
    });
    this.running = run;
    return run;
  }
}

/** What has changed, by its ids or names, is gathered until it is loaded together. */
export class ChangedThings<Key extends string> {
  private readonly keys = new Set<Key>();
  private readonly loading: SharedLoad;

  constructor(load: (keys: readonly Key[]) => Promise<unknown>, pauseMs = 0) {
    this.loading = new SharedLoad(async () => {
      const keys = [...this.keys];
      this.keys.clear();
      await load(keys);
    }, pauseMs);
  }

  /** By the user. Never fails: it stays as it was. */
  async again(key: Key): Promise<void> {
    this.keys.add(key);
    await this.loading.again().catch(() => {});
  }

  /** By somebody else. Never fails, either. */
  async told(key: Key): Promise<void> {
    this.keys.add(key);
    await this.loading.told().catch(() => {});
  }

  /** Whether it will be loaded soon. */
  has(key: Key): boolean {
    return this.keys.has(key);
  }

  /** It has just been loaded by itself. */
  delete(key: Key): void {
    this.keys.delete(key);
  }
}

/** One such load for each key, such as a conversation's id. */
export class SharedLoads<Answer> {
  private readonly loads = new Map<string, Promise<Answer>>();

  join(key: string, load: () => Promise<Answer>): Promise<Answer> {
    const running = this.loads.get(key);
    if (running) return running;
    const started = load().finally(() => this.loads.delete(key));
    this.loads.set(key, started);
    return started;
  }
}
