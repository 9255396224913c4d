import { useText } from "../../../i18n/text";
import { type DesktopSettingsPart, openDesktopSettings } from "../../navigation/desktop-settings";

/** Beside words that send the user there. */
export function DesktopSettingsButton({ part }: { part: DesktopSettingsPart }) {
  const text = useText();
  return (
    <button type="button" className="button secondary small" onClick={() => openDesktopSettings(part)}>
      {text("desktop_desktop_settings")}
    </button>
  );
}
