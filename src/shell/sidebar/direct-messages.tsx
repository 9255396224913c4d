/** The people side of the list: friends, requests, and the conversations with persons and groups. */
import { Archive, MailQuestion, PenSquare, UserRoundSearch, Users, UsersRound } from "lucide-react";
import type { ReactNode } from "react";
import { unreadCount } from "../../application/lists/conversation-lists";
import { navigateTo } from "../../application/navigation/routes";
import { type ShellDialog, useShellDialogs } from "../../application/navigation/shell-dialogs";
import { usePreferences } from "../../application/preferences/prefs";
import { useAppState, useServerFeature } from "../../application/state/engine-context";
import { CountMark } from "../../application/ui/count-mark";
import { pluralize } from "../../i18n/pluralize";
import { useText } from "../../i18n/text";
import { useIncomingRequestCount } from "../../people/friends/known-connections";
import { activeDirectIds } from "../lists/direct-order";
import { archivedDirectIds, messageRequestIds, sameIds } from "../lists/shown-conversations";
import { toggleCollapsedHere } from "./collapsible-section";
import { ConversationList } from "./conversation-list";

const ARCHIVE_OPEN_KEY = "::archived-open";

interface DirectMessageHubProps {
  /** Also where no conversation is open beside the list. */
  showsFriends: boolean;
}

export function DirectMessageHub({ showsFriends }: DirectMessageHubProps) {
  const text = useText();
  const dialogs = useShellDialogs();
  const waiting = useIncomingRequestCount();
  const hasFriends = useServerFeature("connections");
  return (
    <>
      <nav aria-label="People">
        {hasFriends && (
          <button
            type="button"
            className="list-row"
            aria-current={showsFriends ? "page" : undefined}
            aria-label={
              waiting > 0 ? `Friends, ${pluralize(waiting, "connection request")} waiting` : undefined
            }
            onClick={() => navigateTo({ section: "friends" })}
          >
            <Users size={18} aria-hidden />
            <span className="list-row-name">{text("friends_title")}</span>
            <CountMark count={waiting} kind="direct" />
          </button>
        )}
        <MessageRequestsRow />
        <DialogRow
          dialog={{ kind: "new" }}
          icon={<UserRoundSearch size={18} aria-hidden />}
          label={text("side_find_people")}
        />
        <DialogRow
          dialog={{ kind: "newGroup" }}
          icon={<UsersRound size={18} aria-hidden />}
          label={text("side_create_group")}
        />
      </nav>
      <div className="group-heading">
        {text("side_direct_messages")}
        <button
          type="button"
          className="icon-button"
          aria-label={text("side_new_message")}
          onClick={() => dialogs.open({ kind: "new" })}
        >
          <PenSquare size={16} aria-hidden />
        </button>
      </div>
    </>
  );
}

export function MessageRequestsRow() {
  const text = useText();
  const waiting = useAppState((state) => messageRequestIds(state).length);
  if (waiting === 0) return null;
  return (
    <DialogRow
      dialog={{ kind: "requests" }}
      icon={<MailQuestion size={18} aria-hidden />}
      label={text("side_message_requests", { n: waiting })}
    />
  );
}

interface DialogRowProps {
  dialog: ShellDialog;
  icon: ReactNode;
  label: string;
}

export function DialogRow({ dialog, icon, label }: DialogRowProps) {
  const dialogs = useShellDialogs();
  return (
    <button type="button" className="list-row" onClick={() => dialogs.open(dialog)}>
      {icon}
      <span className="list-row-name">{label}</span>
    </button>
  );
}

interface DirectMessageListProps {
  /** What stands elsewhere in the list. */
  without?: ReadonlySet<string>;
  twoLine?: boolean;
}

export function DirectMessageList({ without, twoLine }: DirectMessageListProps) {
  const text = useText();
  const all = useAppState(activeDirectIds, sameIds);
  const ids = without?.size ? all.filter((id) => !without.has(id)) : all;
  if (ids.length === 0) return <p className="sidebar-note">No direct messages yet.</p>;
  return <ConversationList label={text("side_direct_messages")} ids={ids} twoLine={twoLine} />;
}

export function ArchivedConversations() {
  const ids = useAppState(archivedDirectIds, sameIds);
  const unread = useAppState((state) => ids.filter((id) => unreadCount(state, id) > 0).length);
  const isOpen = usePreferences().collapsed.includes(ARCHIVE_OPEN_KEY);
  if (ids.length === 0) return null;
  return (
    <>
      <button
        type="button"
        className="list-row"
        aria-expanded={isOpen}
        onClick={() => toggleCollapsedHere(ARCHIVE_OPEN_KEY)}
      >
        <Archive size={18} aria-hidden />
        <span className="list-row-name">
          Archived · {ids.length}
          {unread > 0 && `, ${unread} unread`}
        </span>
      </button>
      {isOpen && (
        <>
          <p className="sidebar-note">Archived here only. They still notify unless muted.</p>
          <ConversationList label="Archived" ids={ids} twoLine />
        </>
      )}
    </>
  );
}
