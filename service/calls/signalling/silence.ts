/** For how long a page's connection has brought nothing. */
export class Silence {
  private packets = -1;
  private since = 0;

  /** In milliseconds, as far as it has been asked regularly. */
  measure(packetsHeard: number): number {
    const now = Date.now();
    if (packetsHeard !== this.packets) {
      this.packets = packetsHeard;
      this.since = now;
    }
    return now - this.since;
  }
}
