/** The named locks of one browser, for a test that plays its other pages. */
type Use = (lock: Lock | null) => unknown;

export class NamedLocks {
  private readonly holders = new Map<string, (stolen: DOMException) => void>();

  async request(name: string, options: LockOptions | Use, use: Use = options as Use): Promise<unknown> {
    const { steal = false, ifAvailable = false } = typeof options === "function" ? {} : options;
    const loser = this.holders.get(name);
    if (loser && ifAvailable) return use(null);
    if (loser && !steal) throw new Error("No test waits for a lock so far.");
    loser?.(new DOMException("The lock was stolen.", "AbortError"));
    const stolen = new Promise<never>((_resolve, reject) => this.holders.set(name, reject));
    const own = this.holders.get(name);
    const result = await Promise.race([stolen, use({ name, mode: "exclusive" })]);
    if (this.holders.get(name) === own) this.holders.delete(name);
    return result;
  }
}
