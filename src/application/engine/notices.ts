import { removeNotice } from "../state/state-changes";
import type { Engine } from "./engine";

export function dismissNotice({ state }: Engine, id: number): void {
  state.update((current) => removeNotice(current, id));
}
