/** Who is there. What is told while an answer is on its way is newer than the answer. */
import type { AppState } from "../../state/app-state";
import { applyPresences } from "../../state/state-changes";
import { type Engine, engineMemory } from "../engine";
import { ChangedThings, TOLD_TOGETHER_MS } from "./shared-load";

interface ToldPresence {
  userId: string;
  online: boolean;
  presence: string | null;
  at: number;
}

const memory = engineMemory(({ state }) => {
  const told = new Map<string, ToldPresence>();
  const show = async (userIds: readonly string[]) => {
    const changes = userIds.flatMap((userId) => told.get(userId) ?? []);
    state.update((current) => applyPresences(current, changes));
  };
  return { told, changed: new ChangedThings(show, TOLD_TOGETHER_MS) };
});

export function hearPresence(engine: Engine, userId: string, online: boolean, presence: string | null): void {
  const { told, changed } = memory(engine);
  told.set(userId, { userId, online, presence, at: performance.now() });
  // When a community wakes up, or the service has been away, they come in crowds.
  void changed.again(userId);
}

/** Takes in what a request brought that began at that time of `performance.now()`. */
export function updateSince(engine: Engine, began: number, change: (state: AppState) => AppState): void {
  const newer = [...memory(engine).told.values()].filter(({ at }) => at >= began);
  engine.state.update((state) => applyPresences(change(state), newer));
}
