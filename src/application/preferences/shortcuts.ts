/** The keyboard shortcuts that users may change, and how a key press is told apart. */
import { entryOf } from "../../../contract/reading/entry-of";

const SHORTCUT_TABLE = [
  ["search", "Quick switcher: jump to any channel, conversation or person", "Mod+K"],
  ["prevConversation", "Previous conversation", "Alt+ArrowUp"],
  ["nextConversation", "Next conversation", "Alt+ArrowDown"],
  ["prevUnread", "Previous unread conversation", "Alt+Shift+ArrowUp"],
  ["nextUnread", "Next unread conversation", "Alt+Shift+ArrowDown"],
  ["markCommunityRead", "Mark this community as read", "Shift+Escape"],
  ["toggleMute", "Mute or unmute in a call", "Mod+Shift+M"],
  ["toggleDeafen", "Deafen or undeafen in a call", "Mod+Shift+D"],
  ["showShortcuts", "Show the list of shortcuts", "Mod+/"],
] as const;

export type ShortcutId = (typeof SHORTCUT_TABLE)[number][0];

export interface Shortcut {
  id: ShortcutId;
  label: string;
  /** Unless the user has chosen another one. */
  combo: string;
}

export const SHORTCUTS: readonly Shortcut[] = SHORTCUT_TABLE.map(([id, label, combo]) => ({
  id,
  label,
  combo,
}));

/** These always work as they are. */
export const COMPOSER_KEYS: readonly { label: string; keys: readonly string[] }[] = [
  {
    label: "Send the message (Settings › Appearance › Enter sends the message can change it)",
    keys: ["Enter"],
  },
  { label: "New line", keys: ["Shift", "Enter"] },
  { label: "Cancel a reply", keys: ["Esc"] },
  { label: "Move from message to message (Shift Tab leads to them)", keys: ["↑ ↓"] },
  { label: "Open a message's or a row's menu", keys: ["Shift", "F10"] },
  { label: "Move through a menu; open a submenu", keys: ["↑ ↓", "→"] },
  { label: "Close a menu, a dialog or the side drawer", keys: ["Esc"] },
];

/** Keys that write nothing, and so can be held to talk while a text field has the focus. */
export const TYPING_SAFE_KEY_PATTERN =
  /^(?:F\d{1,2}|Control|Alt|Shift|Meta|CapsLock|Pause|ScrollLock|Insert|Home|End|PageUp|PageDown)/;

export function isApplePlatform(): boolean {
  return /Mac|iPhone|iPad/.test(navigator.platform || navigator.userAgent);
}

/** Whether what is held with the key makes it a command. Apple's keyboards write with Alt, others with AltGr. */
export function isChord(event: KeyboardEvent): boolean {
  const { ctrlKey, metaKey, altKey } = event;
  return (ctrlKey || metaKey || (altKey && !isApplePlatform())) && !event.getModifierState("AltGraph");
}

type KeyPress = Pick<KeyboardEvent, "key" | "code" | "metaKey" | "ctrlKey" | "altKey" | "shiftKey">;

/** Such as "Mod+Shift+M"; null for a modifier alone. */
export function comboFromKeyEvent(press: KeyPress, apple = isApplePlatform()): string | null {
  if (["Meta", "Control", "Alt", "Shift"].includes(press.key)) return null;
  // With Alt, many layouts write another letter than the one on the key, and a Russian or Arabic one always does.
  const writesOther = press.altKey || /^[^ -~]/.test(press.key);
  const letter = writesOther ? /^Key([A-Z])$/.exec(press.code)?.[1] : undefined;
  const key = letter ?? (press.key.length === 1 ? press.key.toUpperCase() : press.key);
  const isMod = apple ? press.metaKey : press.ctrlKey;
  const held = [isMod && "Mod", press.altKey && "Alt", press.shiftKey && "Shift"];
  return [...held, key === " " ? "Space" : key].filter(Boolean).join("+");
}

type Keybinds = Readonly<Record<string, string>>;

/** Empty when the user has turned the shortcut off. */
export function shortcutCombo(keybinds: Keybinds, id: ShortcutId): string {
  return entryOf(keybinds, id) ?? SHORTCUTS.find((shortcut) => shortcut.id === id)?.combo ?? "";
}

export function shortcutForCombo(keybinds: Keybinds, combo: string | null): ShortcutId | null {
  if (!combo) return null;
  return SHORTCUTS.find(({ id }) => shortcutCombo(keybinds, id) === combo)?.id ?? null;
}

const KEY_LABELS: Readonly<Record<string, string>> = {
  ArrowUp: "↑",
  ArrowDown: "↓",
  ArrowLeft: "←",
  ArrowRight: "→",
  Escape: "Esc",
};

export function comboKeyLabels(combo: string, apple = isApplePlatform()): string[] {
  if (combo === "") return [];
  const labels = { ...KEY_LABELS, Mod: apple ? "⌘" : "Ctrl", Alt: apple ? "⌥" : "Alt" };
  // A plus sign may be the key itself.
  const parts = combo.split(/\+(?!$)/);
  return parts.map((part) => entryOf(labels, part) ?? part);
}

/** For `aria-keyshortcuts`; nothing where the user has taken the shortcut away. */
export function spokenCombo(combo: string): string | undefined {
  return combo.replace("Mod", isApplePlatform() ? "Meta" : "Control") || undefined;
}

/** A bare letter would fire while typing, and so would a bare plus sign. */
export function isAcceptableCombo(combo: string): boolean {
  return /.\+/.test(combo) || /^F\d{1,2}$/.test(combo);
}
