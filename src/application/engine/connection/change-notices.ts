/** Frames that only say that something has changed: whoever shows it loads it again. */
import type { Revision } from "../../state/app-state";
import { addBotReply, removeBotReply } from "../../state/state-changes";
import { type Engine, type EngineArea, engineMemory } from "../engine";
import { communitiesTold } from "./places";
import { ChangedThings } from "./shared-load";

const changed = engineMemory(
  ({ state }) =>
    new ChangedThings<Revision>(async (names) => {
      const now = performance.now();
      const revisions = Object.fromEntries(names.map((name) => [name, now]));
      state.update((current) => ({ ...current, ...revisions }));
    }),
);

/** Each time, whoever shows something of it asks the service. */
export function bumpRevision(engine: Engine, name: Revision): void {
  void changed(engine).told(name);
}

export function dismissBotReply({ state }: Engine, conversationId: string, interactionId: string): void {
  state.update((current) => removeBotReply(current, conversationId, interactionId));
}

export const CHANGE_NOTICES: EngineArea = {
  frames: {
    "org.applications": (engine) => bumpRevision(engine, "moderationRev"),
    "org.reports": (engine) => bumpRevision(engine, "moderationRev"),
    "org.application": (engine) => {
      bumpRevision(engine, "moderationRev");
      communitiesTold(engine);
    },
    "interaction.reply": ({ state }, { t, ...reply }) =>
      state.update((current) => addBotReply(current, reply)),
  },
};
