/** What the keyboard does wherever the focus is. */
import type { Engine } from "../application/engine/engine";
import {
  byRecentActivity,
  communityUnreadChannelIds,
  isInWorkspace,
  unreadCount,
} from "../application/lists/conversation-lists";
import { isSettingsSection, navigateTo, parseRoute } from "../application/navigation/routes";
import type { ShellDialog } from "../application/navigation/shell-dialogs";
import { getPreferences } from "../application/preferences/prefs";
import { comboFromKeyEvent, type ShortcutId, shortcutForCombo } from "../application/preferences/shortcuts";
import { useEngine } from "../application/state/engine-context";
import { isEditableTarget, isWriting } from "../application/ui/keys/focus-stops";
import { useKeyDown } from "../application/ui/use-key-down";
import { toggleDeafen, toggleMicrophone } from "../calls/own-media";
import { markAllRead } from "./menus/reading";

interface ShortcutPlace {
  orgId: string | null;
  openDialog: (dialog: ShellDialog) => void;
}

type Command = (engine: Engine, place: ShortcutPlace) => void;

const COMMANDS: Readonly<Record<ShortcutId, Command>> = {
  search: (_, { openDialog }) => openDialog({ kind: "search" }),
  showShortcuts: (_, { openDialog }) => openDialog({ kind: "shortcuts" }),
  prevConversation: (engine, { orgId }) => step(engine, orgId, -1, false),
  nextConversation: (engine, { orgId }) => step(engine, orgId, 1, false),
  prevUnread: (engine, { orgId }) => step(engine, orgId, -1, true),
  nextUnread: (engine, { orgId }) => step(engine, orgId, 1, true),
  markCommunityRead: (engine, { orgId }) => {
    markAllRead(engine, communityUnreadChannelIds(engine.state.get(), orgId));
  },
  toggleMute: (engine) => void toggleMicrophone(engine),
  toggleDeafen: (engine) => void toggleDeafen(engine),
};

/** Outside a call, their keys are for whatever else they do. */
const CALL_COMMANDS: readonly ShortcutId[] = ["toggleMute", "toggleDeafen"];

/** `onEscape` hears of Escape where no shortcut takes it. */
export function useShortcuts(place: ShortcutPlace, onEscape: () => void): void {
  const engine = useEngine();
  useKeyDown((event) => {
    // "Shift+M" may be a shortcut, and is a letter where somebody writes.
    if (event.defaultPrevented || (isEditableTarget(event.target) && isWriting(event))) return;
    const id = shortcutForCombo(getPreferences().keybinds, comboFromKeyEvent(event));
    if (id && CALL_COMMANDS.includes(id) && engine.state.get().call.phase === "idle") return;
    if (id) {
      event.preventDefault();
      COMMANDS[id](engine, place);
    } else if (event.key === "Escape") onEscape();
  });
}

/** To the neighbour in the list of conversations, never beyond its ends. */
function step({ state }: Engine, orgId: string | null, offset: 1 | -1, unreadOnly: boolean): void {
  const { section, conversationId: openId } = parseRoute(window.location.pathname);
  const current = state.get();
  const ids = Object.values(current.conversations)
    .filter((conversation) => isInWorkspace(conversation, orgId))
    .sort(byRecentActivity(current))
    .map(({ id }) => id)
    .filter((id) => !unreadOnly || (unreadCount(current, id) > 0 && id !== openId));
  const at = ids.indexOf(openId ?? "");
  const next =
    at < 0 ? (offset === 1 ? 0 : ids.length - 1) : Math.min(ids.length - 1, Math.max(0, at + offset));
  const conversationId = ids[next];
  if (conversationId) navigateTo({ section: isSettingsSection(section) ? "home" : section, conversationId });
}
