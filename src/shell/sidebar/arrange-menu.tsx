/** Where a conversation stands in the user's own order, how loudly it calls, and whether it counts as read. */
import {
  Archive,
  ArchiveRestore,
  ArrowDown,
  ArrowUp,
  FolderInput,
  FolderPlus,
  Info,
  Star,
  StarOff,
} from "lucide-react";
import {
  setArchivedLocally,
  setUnreadLocally,
} from "../../application/engine/reading/conversation-summaries";
import { markRead } from "../../application/engine/reading/reading";
import { isArchived, isDirectConversation } from "../../application/lists/conversation-lists";
import { navigateTo } from "../../application/navigation/routes";
import {
  conversationPlacement,
  effectiveNotifyLevel,
  NOTIFY_LEVELS,
  type NotifyLevel,
  workspaceIdFor,
} from "../../application/preferences/workspace-prefs";
import { newSectionId } from "../../application/preferences/workspace-prefs-changes";
import { arrange } from "../../application/preferences/workspace-prefs-sync";
import type { Conversation } from "../../application/records/conversations";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { type MenuEntry, PopupMenu } from "../../application/ui/menu";
import type { MenuPoint } from "../../application/ui/place-menu";
import { SectionNameDialog } from "./section-name-dialog";

const LEVEL_LABELS: Readonly<Record<NotifyLevel, string>> = {
  all: "All new messages",
  mentions: "Mentions only",
  none: "Off (muted)",
};

interface ConversationArrangeMenuProps {
  conversation: Conversation;
  title: string;
  inPlace: boolean;
  anchor: HTMLElement;
  point: MenuPoint | null;
  /** The menu is gone by the time the new section gets its name, so the row asks for it. */
  onNewSection: () => void;
  onClose: () => void;
}

export function ConversationArrangeMenu(props: ConversationArrangeMenuProps) {
  const { conversation, title, inPlace, anchor, point, onNewSection, onClose } = props;
  const engine = useEngine();
  const { id, categoryId } = conversation;
  const prefs = useAppState((state) => state.nav[workspaceIdFor(conversation)]);
  const unread = useAppState((state) => state.local[id]?.unread ?? 0);
  const archived = useAppState((state) => isArchived(state, id));

  const placement = conversationPlacement(prefs, id);
  const place = (sectionId: string | null, starred = false) =>
    void arrange(engine, id, { op: "place", conversationId: id, sectionId, starred });
  const move = (delta: number) => void arrange(engine, id, { op: "move", conversationId: id, delta });
  const level = effectiveNotifyLevel(prefs, id, categoryId);
  const sections = (prefs?.sections ?? []).filter((section) => section.id !== placement.sectionId);

  const entries: MenuEntry[] = [
    placement.starred
      ? { label: "Remove from Starred", icon: <StarOff size={16} />, onSelect: () => place(null) }
      : { label: "Star", icon: <Star size={16} />, onSelect: () => place(null, true) },
    ...sections.map((section) => ({
      label: `Move to ${section.name}`,
      icon: <FolderInput size={16} />,
      onSelect: () => place(section.id),
    })),
    {
      label: "Move to a new section…",
      icon: <FolderPlus size={16} />,
      onSelect: onNewSection,
    },
  ];
  if (placement.sectionId) entries.push({ label: "Remove from section", onSelect: () => place(null) });
  if (inPlace && (placement.starred || placement.sectionId)) {
    entries.push(
      { label: "Move up", icon: <ArrowUp size={16} />, onSelect: () => move(-1) },
      { label: "Move down", icon: <ArrowDown size={16} />, onSelect: () => move(1) },
    );
  }
  entries.push("separator", { heading: "Notifications" });
  for (const choice of NOTIFY_LEVELS) {
    entries.push({
      label: LEVEL_LABELS[choice],
      checked: choice === level,
      onSelect: () =>
        void arrange(engine, id, { op: "notify", conversationId: id, level: choice, categoryId }),
    });
  }
  entries.push(
    "separator",
    unread > 0
      ? { label: "Mark as read", onSelect: () => void markRead(engine, id) }
      : { label: "Mark as unread", onSelect: () => void setUnreadLocally(engine, id, true) },
  );
  if (isDirectConversation(conversation)) {
    entries.push({
      label: archived ? "Unarchive" : "Archive",
      icon: archived ? <ArchiveRestore size={16} /> : <Archive size={16} />,
      onSelect: () => void setArchivedLocally(engine, id, !archived),
    });
  }
  const section = conversation.type === "CHANNEL" ? "home" : "dms";
  entries.push({
    label: "Details",
    icon: <Info size={16} />,
    onSelect: () => navigateTo({ section, conversationId: id, panel: "details" }),
  });
  return (
    <PopupMenu
      anchor={anchor}
      point={point ?? undefined}
      label={`Arrange ${title}`}
      entries={entries}
      onClose={onClose}
      onDone={onClose}
    />
  );
}

interface NewSectionDialogProps {
  conversationId: string;
  onClose: () => void;
}

/** Names a section and moves the conversation into it. */
export function NewSectionDialog({ conversationId, onClose }: NewSectionDialogProps) {
  const engine = useEngine();
  const save = async (name: string) => {
    const id = newSectionId();
    await arrange(engine, conversationId, { op: "addSection", id, name });
    await arrange(engine, conversationId, { op: "place", conversationId, sectionId: id, starred: false });
  };
  return <SectionNameDialog title="New section" initial="" onSave={save} onClose={onClose} />;
}
