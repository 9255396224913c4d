const MOST_CALLS = 64;

/** Something about each of the latest calls, by their ids. What is set again counts as new. */
export class RecentCalls<Value> extends Map<string, Value> {
  override set(callId: string, value: Value): this {
    this.delete(callId);
    super.set(callId, value);
    const [oldest] = this.keys();
    if (this.size > MOST_CALLS && oldest !== undefined) this.delete(oldest);
    return this;
  }
}
