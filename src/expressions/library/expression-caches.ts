/** Lets go of the communities' pictures when the account ends, or when one of them is gone. */
import { type EngineArea, engineMemory } from "../../application/engine/engine";
import { clearExpressionPictures } from "./expression-pictures";

const memory = engineMemory(() => ({ communities: [] as readonly string[] }));

export const EXPRESSIONS: EngineArea = {
  goLive(engine) {
    engine.live.addEventListener("abort", () => clearExpressionPictures(engine));
  },
  refreshed(engine) {
    const own = engine.state.get().orgs.map(({ id }) => id);
    if (memory(engine).communities.some((id) => !own.includes(id))) clearExpressionPictures(engine);
    memory(engine).communities = own;
  },
  frames: { "org.deleted": clearExpressionPictures },
};
