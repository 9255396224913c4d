/** What makes reading easier. */
import { updatePreferences } from "../../application/preferences/prefs";
import { PageSection } from "../../application/ui/settings/page-frame";
import { Card } from "../../application/ui/settings/settings-card";
import { PreferenceStrip, PreferenceSwitch } from "../preference-settings";

/**
 * Writes the four comfort preferences in one update and names no others, so the tint, theme and
 * rail settings keep their values. The values are spelled out here and not read from the
 * preference defaults; a control added to the section below has to be added here too if the button
 * is to cover it.
 */
function resetComfort(): void {
  updatePreferences({
    density: "comfortable",
    lineSpacing: "normal",
    reducedMotion: "system",
    highContrast: false,
  });
}

/**
 * The controls save themselves by field, so the section holds no state, and after a reset they
 * show the new values through the preferences they follow. Reduced motion has three values because
 * "system" leaves the decision to the device, while "on" and "off" override it.
 */
export function ComfortSection() {
  return (
    <PageSection
      title="Comfort & accessibility"
      text="Free controls saved on this computer. Your choices take precedence over community styling."
    >
      <Card>
        <PreferenceStrip
          field="density"
          title="Message density"
          options={[
            { value: "comfortable", label: "Comfortable" },
            { value: "compact", label: "Compact" },
          ]}
        />
        <PreferenceStrip
          field="lineSpacing"
          title="Line spacing"
          options={[
            { value: "normal", label: "Normal" },
            { value: "relaxed", label: "Relaxed" },
          ]}
        />
        <PreferenceStrip
          field="reducedMotion"
          title="Reduce motion"
          options={[
            { value: "system", label: "Follow device" },
            { value: "on", label: "Always" },
            { value: "off", label: "Never" },
          ]}
        />
        <PreferenceSwitch
          field="highContrast"
          title="Higher contrast"
          hint="Stronger text and visible borders."
        />
      </Card>
      <div>
        <button type="button" className="button secondary small" onClick={resetComfort}>
          Reset comfort controls
        </button>
      </div>
    </PageSection>
  );
}
