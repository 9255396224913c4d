/** Whether one is heard all the time or only while a key is held, and which one. */
import { useEffect, useEffectEvent, useState } from "react";
import { updatePreferences, usePreferences } from "../../application/preferences/prefs";
import { ChoiceCards } from "../../application/ui/forms/choice-cards";
import { PageSection } from "../../application/ui/settings/page-frame";
import { Setting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { keyCodeName } from "./key-names";
import "./input-mode-section.css";

/**
 * Kept as constants, so that choose accepts just the two ids "voice" and "key".
 */
const MODES = [
  { id: "voice", label: "Voice activity", hint: "Your mic is on while you're not muted." },
  { id: "key", label: "Push to talk", hint: "Hold a key to talk." },
] as const;

export function InputModeSection() {
  const { pushToTalk, pttKey } = usePreferences();
  // Kept apart from the preference: while the first key is awaited, voice activity is still the
  // stored mode.
  const [isListening, setListening] = useState(false);
  // The first key pressed ends the listening, whether it is taken or not. Arrows, Enter and Tab
  // keep their usual effect, and Escape is swallowed without a change.
  const takeKey = useEffectEvent((event: KeyboardEvent) => {
    setListening(false);
    // Whoever works by keys goes on with these.
    if (/^(Arrow|Enter|Tab)/.test(event.key)) return;
    event.preventDefault();
    event.stopPropagation();
    // Stores the physical key's code, which tells the left Shift from the right and doesn't depend
    // on the layout. The mode is switched in the same update, so push to talk isn't turned on here
    // without a key.
    if (event.key !== "Escape") updatePreferences({ pttKey: event.code, pushToTalk: true });
  });
  useEffect(() => {
    if (!isListening) return;
    const listener = (event: KeyboardEvent) => takeKey(event);
    window.addEventListener("keydown", listener, { capture: true });
    return () => window.removeEventListener("keydown", listener, { capture: true });
  }, [isListening]);
  // Without a key, choosing push to talk only starts listening, and takeKey switches the mode
  // later. With "KeyV" stored it switches at once. Going back to voice ends the listening and
  // keeps the key for next time.
  const choose = (mode: (typeof MODES)[number]["id"]) => {
    setListening(mode === "key" && !pttKey);
    if (mode === "voice" || pttKey) updatePreferences({ pushToTalk: mode === "key" });
  };
  return (
    <PageSection title="Input mode">
      <div className="input-mode">
        <ChoiceCards
          label="Input mode"
          choices={MODES}
          chosen={pushToTalk ? "key" : "voice"}
          onChoose={choose}
        />
      </div>
      {(pushToTalk || isListening) && (
        <Card>
          <Setting title="Push to talk key" hint={describeKey(pttKey, isListening)}>
            <button
              type="button"
              className="button secondary small"
              aria-pressed={isListening}
              onClick={() => setListening(true)}
            >
              {isListening ? "Listening…" : pttKey ? "Change key" : "Choose key"}
            </button>
          </Setting>
        </Card>
      )}
    </PageSection>
  );
}

/**
 * Listening goes before a stored key, so changing "KeyV" shows the prompt and not "Hold V to talk
 * in calls."
 */
function describeKey(key: string | null, isListening: boolean): string {
  if (isListening) return "Press the key you want (Escape cancels).";
  return key ? `Hold ${keyCodeName(key)} to talk in calls.` : "No key yet.";
}
