/** The chime of a new message while the app is open, with a way to hear it. */
import { Play } from "lucide-react";
import { useEffect, useState } from "react";
import {
  messageChimeState,
  triggerMessageChime,
  unlockMessageChime,
} from "../../application/notifications/chime";
import { updatePreferences, usePreferences } from "../../application/preferences/prefs";
import { PercentSetting } from "../../application/ui/settings/percent-setting";
import { Setting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import type { LabelKey } from "../../i18n/catalog/keys";
import { useText } from "../../i18n/text";
import { PreferenceSwitch } from "../preference-settings";

/**
 * The keys come from what `messageChimeState` can return, so a new state without a hint fails to
 * compile.
 */
const HINTS: Readonly<Record<ReturnType<typeof messageChimeState>, LabelKey>> = {
  unsupported: "nt_in_app_unsupported",
  locked: "nt_in_app_locked",
  ready: "nt_in_app_sub",
};

export function SoundCard() {
  const text = useText();
  const { inAppSound, soundVolume } = usePreferences();
  // The function itself is passed, so React calls it for the first state and not on each render.
  // Later states are what `unlockMessageChime` resolves to.
  const [chime, setChime] = useState(messageChimeState);
  // It may have failed at the start, and work by now.
  useEffect(() => void unlockMessageChime().then(setChime), []);
  // Unlocks first and then plays, and stores the new state in between, so the hint above follows
  // what the attempt found. It plays at the volume of the current render. The button stays usable
  // while `inAppSound` is off; just an unsupported chime or a volume of 0 disables it.
  const test = async () => {
    setChime(await unlockMessageChime());
    await triggerMessageChime(soundVolume);
  };
  return (
    <Card>
      <PreferenceSwitch field="inAppSound" title={text("nt_in_app")} hint={text(HINTS[chime])} />
      <PercentSetting
        title={text("nt_volume")}
        value={soundVolume}
        disabled={!inAppSound}
        onChange={(volume) => updatePreferences({ soundVolume: volume })}
      />
      <Setting title={text("nt_test_sound")}>
        <button
          type="button"
          className="icon-button"
          aria-label={text("nt_test_sound")}
          disabled={chime === "unsupported" || soundVolume === 0}
          onClick={() => void test()}
        >
          <Play size={16} aria-hidden />
        </button>
      </Setting>
    </Card>
  );
}
