/** Everything that can be done with one message, as the entries of its menu. */
import {
  AlarmClock,
  Bookmark,
  BookmarkX,
  Copy,
  Flag,
  Hash,
  Info,
  Languages,
  Link,
  type LucideProps,
  MessageSquareText,
  Pencil,
  Pin,
  PinOff,
  Smile,
  SmilePlus,
  Trash2,
} from "lucide-react";
import { type ComponentType, useEffect } from "react";
import type { Engine } from "../../application/engine/engine";
import { react, setPinned } from "../../application/engine/messages/own-changes";
import type { LocalMessage } from "../../application/messages/local-message";
import { usePreferences } from "../../application/preferences/prefs";
import { PERSONAL_WORKSPACE } from "../../application/preferences/workspace-prefs";
import { later } from "../../application/preferences/workspace-prefs-sync";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { type MenuEntry, type MenuItem, PopupMenu } from "../../application/ui/menu";
import type { MenuPoint } from "../../application/ui/place-menu";
import { useText } from "../../i18n/text";
import { ForwardArrow, ReplyArrow } from "./arrows";
import { buildContextMenuEntries, type ContextTarget } from "./context-target";
import { hasMessageDialog, type MessageDialogKind } from "./message-dialogs";
import { copyMessageLink, isShareableMessage } from "./message-link";
import { useMessagePlace } from "./message-place";
import { QuickReactions } from "./quick-reaction-row";

export interface MenuRequest {
  anchor: HTMLElement;
  point: MenuPoint | null;
  /** Opened on the message itself, away from the tools that stand beside it. */
  fromRow: boolean;
  target: ContextTarget | null;
}

interface MessageMenuProps {
  message: LocalMessage;
  request: MenuRequest;
  onDialog: (kind: MessageDialogKind) => void;
  onClose: () => void;
}

export function MessageMenu({ message, request, onDialog, onClose }: MessageMenuProps) {
  const entries = tidy(useEntries(message, request, onDialog, onClose));
  const isEmpty = entries.length === 0;
  useEffect(() => {
    if (isEmpty) onClose();
  }, [isEmpty, onClose]);
  if (isEmpty) return null;
  return (
    <PopupMenu
      anchor={request.anchor}
      point={request.point}
      entries={entries}
      label="Message"
      align="end"
      onClose={onClose}
      onDone={onClose}
    />
  );
}

/** Groups may be empty: then their line is left out. */
export function tidy(entries: readonly MenuEntry[]): MenuEntry[] {
  const kept: MenuEntry[] = [];
  for (const entry of entries) {
    const isDouble = entry === "separator" && (kept.length === 0 || kept.at(-1) === "separator");
    if (!isDouble) kept.push(entry);
  }
  if (kept.at(-1) === "separator") kept.pop();
  return kept;
}

type EntryIcon = ComponentType<LucideProps>;

const entry = (
  Icon: EntryIcon,
  label: string,
  onSelect: () => void,
  more?: Partial<MenuItem>,
): MenuEntry => ({
  label,
  icon: <Icon size={18} />,
  onSelect,
  ...more,
});

const when = (isOffered: boolean, ...entries: MenuEntry[]): MenuEntry[] => (isOffered ? entries : []);

function useEntries(
  message: LocalMessage,
  { fromRow, target, anchor }: MenuRequest,
  onDialog: (kind: MessageDialogKind) => void,
  onClose: () => void,
): MenuEntry[] {
  const engine = useEngine();
  const text = useText();
  const place = useMessagePlace();
  const { builderMode } = usePreferences();
  const canSave = useServerFeature("saved-items");
  const canReport = useServerFeature("reports");
  const saved = useAppState((state) =>
    state.nav[PERSONAL_WORKSPACE]?.saved?.find(({ messageId }) => messageId === message.id),
  );
  const { id, conversationId, outgoing, deleted, pinned } = message;
  const { reply, openThread, rights, orgId } = place;
  const isText = message.kind === "text" && !deleted;
  const isReply = message.threadRootId !== null;
  const hasReactions = Object.values(message.reactions).some((userIds) => userIds.length > 0);
  const dialog = (kind: MessageDialogKind, icon: EntryIcon, label: string, more?: Partial<MenuItem>) =>
    when(
      hasMessageDialog(kind),
      entry(icon, label, () => onDialog(kind), more),
    );
  const mayDelete = outgoing ? rights.post && !deleted : isText && orgId !== null && rights.moderate;

  const pick = (emoji: string) => {
    onClose();
    void react(engine, message, emoji);
  };
  const pickOther = () => {
    onClose();
    place.pickReaction(message, anchor);
  };
  const more = {
    label: text("msg_add_reaction"),
    icon: <SmilePlus size={18} aria-hidden />,
    onSelect: pickOther,
  };

  return [
    ...(target ? buildContextMenuEntries(target, engine, message.attachments) : []),
    ...when(
      fromRow && isText && rights.addReactions,
      { custom: <QuickReactions onPick={pick} more={more} /> },
      "separator",
    ),
    ...(fromRow && isText && reply && rights.post
      ? [entry(ReplyArrow, text("msg_reply"), () => reply(message))]
      : []),
    ...(fromRow && isText && openThread && !isReply
      ? [entry(MessageSquareText, text("msg_reply_thread"), () => openThread(message))]
      : []),
    "separator",
    ...(hasReactions ? dialog("reactions", Smile, text("react_dialog_title")) : []),
    ...when(
      isText && outgoing && rights.post,
      entry(Pencil, text("msg_edit"), () => place.edit(id)),
    ),
    ...when(
      isText && rights.moderate,
      entry(
        pinned ? PinOff : Pin,
        text(pinned ? "msg_unpin" : "msg_pin"),
        () => void setPinned(engine, message, !pinned, rights.moderate),
      ),
    ),
    ...(isText && canSave
      ? [
          saved
            ? entry(
                BookmarkX,
                text("msg_remove_later"),
                () => void later(engine, { op: "unsave", messageId: id }),
              )
            : entry(Bookmark, text("msg_save_later"), () => void saveForLater(engine, message)),
          ...dialog("reminder", AlarmClock, text(saved?.remindAt ? "msg_change_reminder" : "msg_remind")),
        ]
      : []),
    ...(isText ? dialog("forward", ForwardArrow, text("msg_forward_dots")) : []),
    ...when(
      isText && message.text !== "",
      entry(Copy, text("msg_copy_text"), () => copyQuietly(message.text)),
    ),
    ...(isText && !outgoing && message.text ? dialog("translate", Languages, text("msg_translate")) : []),
    ...when(
      isText && isShareableMessage(message),
      entry(Link, text("msg_copy_link"), () => void copyMessageLink(engine, message)),
    ),
    ...(outgoing ? dialog("info", Info, text("msg_info")) : []),
    ...when(
      builderMode,
      entry(Hash, "Copy message ID", () => void copyId(engine, id)),
    ),
    "separator",
    ...(isText && !outgoing && canReport && conversationId in engine.state.get().conversations
      ? dialog("report", Flag, text("msg_report"), { danger: true })
      : []),
    "separator",
    ...(mayDelete ? dialog("delete", Trash2, text("msg_delete_all"), { danger: true }) : []),
  ];
}

function saveForLater(engine: Engine, { id, conversationId }: LocalMessage): Promise<void> {
  const savedAt = Date.now();
  return later(engine, { op: "save", conversationId, messageId: id, savedAt, remindAt: null });
}

function copyQuietly(text: string): void {
  navigator.clipboard.writeText(text).catch(() => {});
}

async function copyId(engine: Engine, id: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(id);
    engine.notice("info", "Message ID copied.");
  } catch {
    // Without the notice nobody takes it for copied.
  }
}
