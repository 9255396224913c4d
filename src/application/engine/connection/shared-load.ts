/** A change is often told several times at once: by the answer to it, and by the service's frames. */
export const TOLD_TOGETHER_MS = 100;

/**
 * A load that never runs twice at the same time. `join` is for whoever only wants current data: it shares the load
 * that is under way. `again` is for whoever has just changed something, or heard of a change: a load that began before
 * it may bring the old data, so another one follows it. All who ask for it within the pause share it.
 */
export class SharedLoad<Answer = void> {
  private running: Promise<Answer> | null = null;
  private next: Promise<Answer> | null = null;

  constructor(
    private readonly load: () => Promise<Answer>,
    private readonly pauseMs = 0,
  ) {}

  join(): Promise<Answer> {
    return this.next ?? this.running ?? this.run();
  }

  again(): Promise<Answer> {
    if (!this.running && this.pauseMs === 0) return this.run();
    this.next ??= this.follow();
    return this.next;
  }

  private async follow(): Promise<Answer> {
    if (this.pauseMs > 0) await new Promise((resolve) => setTimeout(resolve, this.pauseMs));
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
