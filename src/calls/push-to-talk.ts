/** The key that is held to talk. */
import { useEffect } from "react";
import { usePreferences } from "../application/preferences/prefs";
import { isChord, TYPING_SAFE_KEY_PATTERN } from "../application/preferences/shortcuts";
import { useAppState, useEngine } from "../application/state/engine-context";
import { isEditableTarget } from "../application/ui/keys/focus-stops";
import { pushToTalk } from "./own-media";

/** The shell calls it once. */
export function usePushToTalkKey(): void {
  const engine = useEngine();
  const { pushToTalk: isOn, pttKey } = usePreferences();
  const isInCall = useAppState(({ call }) => call.phase !== "idle");
  useEffect(() => {
    if (!isOn || !pttKey || !isInCall) return;
    const ending = new AbortController();
    const { signal } = ending;
    const release = () => void pushToTalk(engine, false);
    // Whoever chooses the key in the middle of a call isn't heard until it is held.
    release();
    const isLetter = !TYPING_SAFE_KEY_PATTERN.test(pttKey);
    let isHeld = false;
    const press = (event: KeyboardEvent) => {
      if (event.code !== pttKey) return;
      // Wherever the focus goes meanwhile, it stays what it was when it was pressed.
      if (!event.repeat) isHeld = !(isLetter && (isChord(event) || isEditableTarget(event.target)));
      if (!isHeld) return;
      // It is held, not typed or pressed.
      if ([...event.key].length === 1 || event.key === "Enter") event.preventDefault();
      if (!event.repeat) void pushToTalk(engine, true);
    };
    window.addEventListener("keydown", press, { signal, capture: true });
    window.addEventListener("keyup", ({ code }) => code === pttKey && release(), { signal });
    window.addEventListener("blur", release, { signal });
    return () => {
      ending.abort();
      release();
    };
  }, [engine, isOn, pttKey, isInCall]);
}
