/** Lets only so many go on at a time. The others wait, unless their signal aborts. */
export class Turns {
  private active = 0;
  private readonly waiting = new Set<() => void>();

  constructor(private readonly most: number) {}

  /** Fails as the step does, or with the signal's reason. */
  async run<Value>(signal: AbortSignal, step: () => Promise<Value>): Promise<Value> {
    while (this.active === this.most) {
      await new Promise<void>((resolve) => {
        this.waiting.add(resolve);
        signal.addEventListener("abort", () => resolve());
      });
      signal.throwIfAborted();
    }
    this.active += 1;
    try {
      return await step();
    } finally {
      this.active -= 1;
      for (const wake of this.waiting) wake();
      this.waiting.clear();
    }
  }
}
