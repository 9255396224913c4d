/** Those who want to hear of one thing. */
export class Listeners {
  private readonly listeners = new Set<() => void>();

  // Handed on as a plain function, whose identity hooks rely on.
  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  tell(): void {
    for (const listener of [...this.listeners]) listener();
  }
}
