/** Holds the current state and tells its listeners when another record takes its place. */
import { type AppState, INITIAL_APP_STATE } from "./app-state";
import { bare } from "./by-id";
import { Listeners } from "./listeners";

/** Nobody waits longer than this for what they have done themselves to show. */
const LONGEST_HOLD_MS = 50;

const BY_ID = [
  "conversations",
  "local",
  "messages",
  "users",
  "typing",
  "calls",
  "nav",
  "serverThreadCounts",
  "communities",
  "botReplies",
  "waiting",
] as const satisfies readonly (keyof AppState)[];

export class AppStateStore {
  private readonly listeners = new Listeners();
  private holds = 0;
  private isUntold = false;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private current: AppState = INITIAL_APP_STATE) {
    for (const name of BY_ID) bare(current[name]);
  }

  // `get` and `subscribe` are handed on as plain functions, and hooks rely on their identity.
  readonly get = (): AppState => this.current;

  readonly subscribe = this.listeners.subscribe;

  /** A change that answers the record it was given tells nobody. */
  update(change: (state: AppState) => AppState): void {
    const next = change(this.current);
    if (next === this.current) return;
    for (const name of BY_ID) if (next[name] !== this.current[name]) bare(next[name]);
    this.current = next;
    this.isUntold = true;
    if (this.holds === 0) this.tell();
    else this.timer ??= setTimeout(() => this.tell(), LONGEST_HOLD_MS);
  }

  /**
   * Until the answered function is called, listeners hear of many changes at once, so that 500 messages that arrive
   * together are drawn together.
   */
  hold(): () => void {
    this.holds += 1;
    let isHolding = true;
    return () => {
      if (!isHolding) return;
      isHolding = false;
      this.holds -= 1;
      if (this.holds === 0 && this.isUntold) this.tell();
    };
  }

  private tell(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.isUntold = false;
    this.listeners.tell();
  }
}
