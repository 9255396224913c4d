import type { Engine } from "../engine/engine";
import { holdPage } from "../navigation/page-hold";
import type { AppState } from "../state/app-state";

/**
 * Holds the page for what lies nowhere else. Whoever signs in again after their session has ended finds it there; with the
 * account it is gone.
 */
export function holdPageFor({ state }: Engine, isWaiting: (state: AppState) => boolean): void {
  holdPage(() => state.get().phase !== "revoked" && isWaiting(state.get()));
}
