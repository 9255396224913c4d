/** Holds the current state and tells its listeners when another record takes its place. */
import { type AppState, INITIAL_APP_STATE } from "./app-state";

export class AppStateStore {
  private readonly listeners = new Set<() => void>();

  constructor(private current: AppState = INITIAL_APP_STATE) {}

  // `get` and `subscribe` are handed on as plain functions, and hooks rely on their identity.
  readonly get = (): AppState => this.current;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  /** A change that answers the record it was given tells nobody. */
  update(change: (state: AppState) => AppState): void {
    const next = change(this.current);
    if (next === this.current) return;
    this.current = next;
    for (const listener of [...this.listeners]) listener();
  }
}
