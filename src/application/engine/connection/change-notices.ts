/** Frames that only say that something has changed: whoever shows it loads it again. */
import type { Revision } from "../../state/app-state";
import { addBotReply, removeBotReply } from "../../state/state-changes";
import type { Engine, EngineArea } from "../engine";
import { refreshCommunities } from "./places";

export function bumpRevision({ state }: Engine, name: Revision): void {
  state.update((current) => ({ ...current, [name]: performance.now() }));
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
      void refreshCommunities(engine);
    },
    "interaction.reply": ({ state }, { t, ...reply }) =>
      state.update((current) => addBotReply(current, reply)),
  },
};
