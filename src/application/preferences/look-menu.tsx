/** Theme and colours at hand before there is an account with settings. */
import { Palette } from "lucide-react";
import type { LabelKey } from "../../i18n/catalog/keys";
import { useText } from "../../i18n/text";
import type { MenuEntry } from "../ui/menu";
import { MenuButton } from "../ui/menu-button";
import { PALETTES, THEMES, updatePreferences, usePreferences } from "./prefs";

export function LookMenu() {
  const text = useText();
  const { theme, palette } = usePreferences();
  const choice = (label: LabelKey, checked: boolean, onSelect: () => void): MenuEntry => ({
    label: text(label),
    checked,
    onSelect,
  });
  const entries: MenuEntry[] = [
    { heading: text("ap_theme") },
    ...THEMES.map((option) =>
      choice(`ap_${option}`, option === theme, () => updatePreferences({ theme: option, themeChosen: true })),
    ),
    "separator",
    { heading: text("ap_colour") },
    ...PALETTES.map((option) =>
      choice(`ap_${option}`, option === palette, () =>
        updatePreferences({ palette: option, paletteChosen: true }),
      ),
    ),
  ];
  const name = text("settings_appearance");
  return (
    <MenuButton label={name} title={name} entries={entries}>
      <Palette size={18} aria-hidden />
    </MenuButton>
  );
}
