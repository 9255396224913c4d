/** Theme and colours at hand before there is an account with settings. */
import { Palette } from "lucide-react";
import { useText } from "../../i18n/text";
import { type MenuGroup, menuChoices } from "../ui/menu";
import { MenuButton } from "../ui/menu-button";
import { PALETTES, THEMES, updatePreferences, usePreferences } from "./prefs";

/**
 * Both choices go straight into the preferences, and the menu reads its current marks from there,
 * so it keeps no state of its own.
 */
export function LookMenu() {
  const text = useText();
  const { theme, palette } = usePreferences();
  // Each choice also sets its `Chosen` flag. Without it, a stored theme "system" is read as "dark"
  // at the next start, and palette "indigo" as "vantro".
  const entries: MenuGroup = [
    { heading: text("ap_theme") },
    menuChoices(
      THEMES,
      theme,
      (option) => text(`ap_${option}`),
      (option) => updatePreferences({ theme: option, themeChosen: true }),
    ),
    "separator",
    { heading: text("ap_colour") },
    menuChoices(
      PALETTES,
      palette,
      (option) => text(`ap_${option}`),
      (option) => updatePreferences({ palette: option, paletteChosen: true }),
    ),
  ];
  const name = text("settings_appearance");
  return (
    <MenuButton label={name} title={name} entries={entries}>
      <Palette size={18} aria-hidden />
    </MenuButton>
  );
}
