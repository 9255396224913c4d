/**
 * Keeps answers small enough for the client, which refuses one with more than 100,000 values and drops a frame of more
 * than 4 MiB: whoever fills a conversation with large messages must not make it unreadable.
 */
const MOST_VALUES = 90_000;
const LONGEST_TEXT = 3 * 1024 * 1024;

export class AnswerSize {
  private values = 0;
  private length = 0;

  /** Whether there is room for this as well. Something has room in any case, or nobody would ever get past it. */
  takes(part: unknown): boolean {
    const isFirst = this.values === 0;
    this.add(part);
    return isFirst || (this.values <= MOST_VALUES && this.length <= LONGEST_TEXT);
  }

  private add(part: unknown): void {
    this.values++;
    if (typeof part === "string") this.length += part.length;
    if (typeof part !== "object" || part === null) return;
    for (const member of Object.values(part)) this.add(member);
  }
}
