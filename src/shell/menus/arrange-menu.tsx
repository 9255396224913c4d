/** What can be done with a conversation from its row: its place, how loudly it calls, and whether it counts as read. */
import { Archive, ArchiveRestore, Info } from "lucide-react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { effectiveNotifyLevel } from "../../../contract/conversations/notify-rules";
import type { NotifyLevel } from "../../../contract/conversations/workspace-prefs";
import {
  setArchivedLocally,
  setUnreadLocally,
} from "../../application/engine/reading/conversation-summaries";
import { markRead } from "../../application/engine/reading/reading";
import { isArchived, isDirectConversation, sectionOf } from "../../application/lists/conversation-lists";
import { navigateTo } from "../../application/navigation/routes";
import { workspaceIdFor } from "../../application/preferences/arrangement";
import { levelsFor } from "../../application/preferences/notify-levels";
import { arrange } from "../../application/preferences/workspace-prefs-sync";
import { useAppState, useEngine } from "../../application/state/engine-context";
import type { ShowDialog } from "../../application/ui/dialogs/own-dialog";
import {
  AnchoredMenu,
  type MenuAnchor,
  type MenuGroup,
  type MenuItem,
  menuChoices,
} from "../../application/ui/menus/menu";
import { useSectionEntries } from "./sections";
import { useStarEntries } from "./starring";

/**
 * The title serves here for the menu's label alone, while show and inPlace are handed on to the
 * section entries, the only ones here that take them.
 */
interface ConversationArrangeMenuProps {
  conversation: Conversation;
  title: string;
  inPlace: boolean;
  menu: MenuAnchor;
  show: ShowDialog;
}

/**
 * The entry hooks run inside the array literal, so their order there is both React's hook order
 * and the order in the menu. None of them may be put behind a condition. One with nothing to offer
 * returns a group without a usable item instead, as useArchiveEntries does with false.
 */
export function ConversationArrangeMenu(props: ConversationArrangeMenuProps) {
  const { conversation, title, inPlace, menu, show } = props;
  const entries: MenuGroup = [
    useStarEntries(workspaceIdFor(conversation), conversation),
    useSectionEntries(conversation, inPlace, show),
    "separator",
    useLevelEntries(conversation),
    "separator",
    useUnreadEntries(conversation),
    useArchiveEntries(conversation),
    detailsEntry(conversation),
  ];
  return <AnchoredMenu menu={menu} label={`Arrange ${title}`} entries={entries} />;
}

/**
 * The Record type demands a label for each NotifyLevel, so a level added to the contract fails to
 * compile until it is named here.
 */
const LEVEL_LABELS: Readonly<Record<NotifyLevel, string>> = {
  all: "All new messages",
  mentions: "Mentions only",
  none: "Off (muted)",
};

/**
 * The current level goes into levelsFor along with the conversation, and again into menuChoices as
 * the one that is marked.
 */
function useLevelEntries(conversation: Conversation): MenuGroup {
  const engine = useEngine();
  const { id: conversationId, categoryId } = conversation;
  // Preferences are kept per workspace, so the lookup goes through workspaceIdFor. The category
  // goes along because the effective level is worked out from both ids.
  const level = useAppState(({ nav }) =>
    effectiveNotifyLevel(nav[workspaceIdFor(conversation)], conversationId, categoryId),
  );
  // The promise is dropped on purpose with void, as a menu item has nothing to wait for. The
  // category travels with the operation although the level is set for the conversation.
  const choose = (next: NotifyLevel) =>
    void arrange(engine, conversationId, { op: "notify", conversationId, level: next, categoryId });
  return [
    { heading: "Notifications" },
    menuChoices(levelsFor(conversation, level), level, (option) => LEVEL_LABELS[option], choose),
  ];
}

function useUnreadEntries({ id }: Conversation): MenuGroup {
  const engine = useEngine();
  // Mentions count as well: with unread 0 and mentions 2 the sum is 2, so "Mark as read" is
  // offered. A conversation without a local record sums to 0 and gets "Mark as unread".
  const isUnread = useAppState(({ local }) => (local[id]?.unread ?? 0) + (local[id]?.mentions ?? 0) > 0);
  return [
    isUnread
      ? { label: "Mark as read", onSelect: () => void markRead(engine, id) }
      : { label: "Mark as unread", onSelect: () => void setUnreadLocally(engine, id, true) },
  ];
}

/** On this device. */
function useArchiveEntries(conversation: Conversation): MenuGroup {
  // Both hooks run for channels too, and only the entry is left out for them: the condition sits
  // in the list and yields false, which keeps the hook order the same for any conversation.
  const engine = useEngine();
  const { id } = conversation;
  const archived = useAppState((state) => isArchived(state, id));
  return [
    isDirectConversation(conversation) && {
      label: archived ? "Unarchive" : "Archive",
      icon: archived ? ArchiveRestore : Archive,
      // The negation uses the value that also chose the label, so a click does what the label
      // says.
      onSelect: () => void setArchivedLocally(engine, id, !archived),
    },
  ];
}

/**
 * A plain function, not a hook, as it reads nothing but the conversation itself.
 */
function detailsEntry(conversation: Conversation): MenuItem {
  // The section is derived from the conversation, so that the details open beside it in the
  // section it belongs to. The const assertion keeps "details" a literal type instead of a plain
  // string.
  const route = {
    section: sectionOf(conversation),
    conversationId: conversation.id,
    panel: "details",
  } as const;
  return { label: "Details", icon: Info, onSelect: () => navigateTo(route) };
}
