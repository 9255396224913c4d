/** Where the keyboard shortcuts are changed. They are kept in this browser. */
import { useEffect, useEffectEvent, useState } from "react";
import { getPreferences, updatePreferences, usePreferences } from "../application/preferences/prefs";
import {
  COMPOSER_KEYS,
  comboFromKeyEvent,
  comboKeyLabels,
  isAcceptableCombo,
  SHORTCUTS,
  type Shortcut,
  type ShortcutId,
  shortcutCombo,
  shortcutForCombo,
} from "../application/preferences/shortcuts";
import { KeyCaps } from "../application/ui/key-caps";
import { PageFrame, PageSection } from "../application/ui/settings/page-frame";
import { Setting } from "../application/ui/settings/setting";
import { Card } from "../application/ui/settings/settings-card";

/**
 * Null drops the override, so the default counts again, while an empty string is kept as an
 * override and turns the shortcut off. With { a: "X" } stored, binding a to null leaves {} and
 * binding it to "" leaves { a: "" }. The other overrides are carried over unchanged.
 */
function bind(id: ShortcutId, combo: string | null): void {
  const { [id]: _, ...others } = getPreferences().keybinds;
  updatePreferences({ keybinds: combo === null ? others : { ...others, [id]: combo } });
}

export default function ShortcutsPage({ title }: { title: string }) {
  const { keybinds } = usePreferences();
  // One id for the whole page, so starting on one row ends the recording on another.
  const [captured, setCaptured] = useState<ShortcutId | null>(null);
  const [warning, setWarning] = useState<string | null>(null);
  // Starting, cancelling and finishing all go through here, so a warning never outlasts the
  // recording it belongs to.
  const capture = (id: ShortcutId | null) => {
    setCaptured(id);
    setWarning(null);
  };
  // As an effect event this sees the latest bindings and captured row, though the listener is only
  // added anew when the row changes.
  const take = useEffectEvent((event: KeyboardEvent) => {
    const combo = comboFromKeyEvent(event);
    // Whoever leaves with the keys goes on from here, and can go on doing so.
    if (combo === "Tab" || combo === "Shift+Tab") {
      capture(null);
      return;
    }
    // This comes after the check for Tab, which has to keep its effect in the browser. Other keys
    // stop here, so Enter doesn't also click the focused button.
    event.preventDefault();
    event.stopPropagation();
    // Shift+Escape doesn't cancel; it goes on to the checks below like other combinations.
    if (event.key === "Escape" && !event.shiftKey) {
      capture(null);
      return;
    }
    // Without a full combination the recording stays on and waits for the next key.
    if (combo === null || captured === null) return;
    // A combination held by another shortcut is refused with a warning, and the recording goes on
    // so that a different one can be pressed. The row's own present combination passes and is
    // stored as an override.
    const other = shortcutForCombo(keybinds, combo);
    if (!isAcceptableCombo(combo)) {
      setWarning("Use a modifier (⌘ or Ctrl, Alt, Shift) with the key, or a function key.");
    } else if (other && other !== captured) {
      const label = SHORTCUTS.find(({ id }) => id === other)?.label.toLowerCase();
      setWarning(`That's already ${label}.`);
    } else {
      bind(captured, combo);
      capture(null);
    }
  });
  // Listens on the window in the capture phase, ahead of handlers on the elements inside, and only
  // while a row is recording.
  useEffect(() => {
    if (captured === null) return;
    const listener = (event: KeyboardEvent) => take(event);
    window.addEventListener("keydown", listener, { capture: true });
    // The capture flag has to match the one used for adding, or the listener would stay.
    return () => window.removeEventListener("keydown", listener, { capture: true });
  }, [captured]);

  return (
    <PageFrame
      title={title}
      lead={
        <>
          Click a shortcut and press the keys you want. Esc cancels. Saved on this computer.{" "}
          <KeyCaps keys={comboKeyLabels(shortcutCombo(keybinds, "showShortcuts"))} /> shows them anywhere.
        </>
      }
    >
      {warning && (
        <p className="banner" role="alert">
          {warning}
        </p>
      )}
      <Card>
        {SHORTCUTS.map((shortcut) => (
          <ShortcutRow
            key={shortcut.id}
            shortcut={shortcut}
            isCaptured={captured === shortcut.id}
            onCapture={capture}
          />
        ))}
      </Card>
      <PageSection title="Always on">
        <Card>
          {COMPOSER_KEYS.map(({ label, keys }) => (
            <Setting key={label} title={label}>
              <KeyCaps keys={keys} />
            </Setting>
          ))}
        </Card>
      </PageSection>
    </PageFrame>
  );
}

interface ShortcutRowProps {
  shortcut: Shortcut;
  isCaptured: boolean;
  onCapture: (id: ShortcutId | null) => void;
}

/**
 * An empty combination means off, which hides the button for turning off. The default can be put
 * back whenever the id has an entry of its own, even an empty one.
 */
function ShortcutRow({ shortcut: { id, label }, isCaptured, onCapture }: ShortcutRowProps) {
  const { keybinds } = usePreferences();
  const combo = shortcutCombo(keybinds, id);
  const keys = comboKeyLabels(combo);
  return (
    <Setting title={label}>
      <button
        type="button"
        className="button secondary small"
        aria-label={`${label}: ${keys.join(" ") || "off"}. Change`}
        aria-pressed={isCaptured}
        onClick={() => onCapture(isCaptured ? null : id)}
      >
        {isCaptured ? "Press keys…" : keys.length > 0 ? <KeyCaps keys={keys} /> : "Off"}
      </button>
      {combo !== "" && (
        <button
          type="button"
          className="button plain small"
          aria-label={`Turn off the shortcut for ${label.toLowerCase()}`}
          onClick={() => bind(id, "")}
        >
          Turn off
        </button>
      )}
      <button
        type="button"
        className="button plain small"
        aria-label={`Put back the default for ${label.toLowerCase()}`}
        disabled={!Object.hasOwn(keybinds, id)}
        onClick={() => bind(id, null)}
      >
        Default
      </button>
    </Setting>
  );
}
