/** Who is there. What is told while an answer is on its way is newer than the answer. */
import type { AppState } from "../../state/app-state";
import { applyPresence } from "../../state/state-changes";
import { type Engine, engineMemory } from "../engine";

interface ToldPresence {
  online: boolean;
  presence: string | null;
  at: number;
}

const toldPresences = engineMemory(() => new Map<string, ToldPresence>());

export function hearPresence(engine: Engine, userId: string, online: boolean, presence: string | null): void {
  toldPresences(engine).set(userId, { online, presence, at: performance.now() });
  engine.state.update((state) => applyPresence(state, userId, online, presence));
}

/** Takes in what a request brought that began at that time of `performance.now()`. */
export function updateSince(engine: Engine, began: number, change: (state: AppState) => AppState): void {
  engine.state.update((state) => {
    let next = change(state);
    for (const [userId, { online, presence, at }] of toldPresences(engine)) {
      if (at >= began) next = applyPresence(next, userId, online, presence);
    }
    return next;
  });
}
