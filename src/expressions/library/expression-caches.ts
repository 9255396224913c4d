/** Lets go of what was loaded of communities when the account ends, or when one of them is gone. */
import type { Engine, EngineArea } from "../../application/engine/engine";
import { expressionLists } from "./expression-lists";
import { clearExpressionPictures } from "./expression-pictures";

export function clearExpressionCaches(engine: Engine): void {
  expressionLists(engine).clear();
  clearExpressionPictures(engine);
}

export const EXPRESSIONS: EngineArea = {
  goLive(engine) {
    engine.live.addEventListener("abort", () => clearExpressionCaches(engine));
  },
  refreshed(engine) {
    const own = new Set(engine.state.get().orgs.map(({ id }) => id));
    const known = [...expressionLists(engine).known.keys()];
    if (known.some((id) => !own.has(id))) clearExpressionCaches(engine);
  },
  frames: { "org.deleted": clearExpressionCaches },
};
