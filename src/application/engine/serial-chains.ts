/** Runs the changes to one thing after one another, so that none is worked out from a copy that another has replaced. */
export class SerialChains {
  private readonly last = new Map<string, Promise<unknown>>();

  run<Answer>(key: string, change: () => Promise<Answer> | Answer): Promise<Answer> {
    const before = this.last.get(key) ?? Promise.resolve();
    const run = before.then(change, change);
    // The caller hears of a failure; whoever comes next doesn't care.
    const settled = run.then(
      () => {},
      () => {},
    );
    this.last.set(key, settled);
    void settled.then(() => {
      if (this.last.get(key) === settled) this.last.delete(key);
    });
    return run;
  }
}
