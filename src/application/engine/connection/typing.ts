/** Who is writing where, told while it lasts. */
import { getPreferences } from "../../preferences/prefs";
import { applyTyping } from "../../state/state-changes";
import { type Engine, type EngineArea, engineMemory } from "../engine";

const SAY_AGAIN_AFTER = 2500;

const lastSaid = engineMemory(() => ({ at: 0 }));

export function setTyping(engine: Engine, conversationId: string, on: boolean): void {
  if (!getPreferences().typing) return;
  const last = lastSaid(engine);
  const now = Date.now();
  if (on && now - last.at < SAY_AGAIN_AFTER) return;
  last.at = on ? now : 0;
  engine.socket.send({ t: "typing", c: conversationId, on });
}

export const TYPING: EngineArea = {
  frames: {
    typing: ({ state, device }, { c, u, on }) => {
      if (u !== device.userId) state.update((current) => applyTyping(current, c, u, on, Date.now()));
    },
  },
};
