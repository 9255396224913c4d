import { navigateTo } from "../application/navigation/routes";
import { usePreferences } from "../application/preferences/prefs";
import {
  COMPOSER_KEYS,
  comboKeyLabels,
  SHORTCUTS,
  shortcutCombo,
} from "../application/preferences/shortcuts";
import { ModalDialog } from "../application/ui/dialogs/dialog";
import { KeyCaps } from "../application/ui/key-caps";
import "./shortcuts-dialog.css";

export default function ShortcutsDialog({ onClose }: { onClose: () => void }) {
  const { keybinds } = usePreferences();
  const own = SHORTCUTS.map(({ id, label }) => ({
    label,
    keys: comboKeyLabels(shortcutCombo(keybinds, id)),
  }));
  const change = () => {
    onClose();
    navigateTo({ section: "settings", settingsPage: "shortcuts" });
  };
  return (
    <ModalDialog
      title="Keyboard shortcuts"
      wide
      onClose={onClose}
      footer={
        <button type="button" className="button secondary" onClick={change}>
          Change shortcuts
        </button>
      }
    >
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: nothing in it can be pressed, and the keys scroll it */}
      <ul className="plain-list shortcuts-dialog" tabIndex={0}>
        {[...own.filter(({ keys }) => keys.length > 0), ...COMPOSER_KEYS].map(({ label, keys }) => (
          <li key={label} className="list-row">
            <span className="list-row-name">{label}</span>
            <KeyCaps keys={keys} />
          </li>
        ))}
      </ul>
    </ModalDialog>
  );
}
