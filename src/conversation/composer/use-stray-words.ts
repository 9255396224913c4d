import type { RefObject } from "react";
import type { Engine } from "../../application/engine/engine";
import { getPreferences } from "../../application/preferences/prefs";
import { TYPING_SAFE_KEY_PATTERN } from "../../application/preferences/shortcuts";
import { useEngine } from "../../application/state/engine-context";
import { type Place, useMessageBox } from "../../application/ui/keys/message-boxes";

/** The field gets what is typed outside of any, except for the letter that is held to talk. */
export function useStrayWords(field: RefObject<HTMLTextAreaElement | null>, place: Place): void {
  const engine = useEngine();
  useMessageBox(field, place, () => letterToTalk(engine) !== null);
}

function letterToTalk({ state }: Engine): string | null {
  const { pushToTalk, pttKey } = getPreferences();
  const isListening = pushToTalk && state.get().call.phase !== "idle";
  return isListening && pttKey && !TYPING_SAFE_KEY_PATTERN.test(pttKey) ? pttKey : null;
}
