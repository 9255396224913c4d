/** A community's channels and the user's people in one list, for a service without categories. */
import { Compass, PenSquare, UserPlus, UsersRound } from "lucide-react";
import { Fragment } from "react";
import { unreadCount } from "../../../application/lists/conversation-lists";
import { useShellDialogs } from "../../../application/navigation/shell-dialogs";
import { useAppState } from "../../../application/state/engine-context";
import { keepUnchanged } from "../../../application/state/unchanged";
import { CountMark } from "../../../application/ui/count-mark";
import { groupChannelsByScope } from "../../../community/channels/channel-scopes";
import { useText } from "../../../i18n/text";
import { useIncomingRequestCount } from "../../../people/friends/known-connections";
import { communityPart } from "../../lists/shown-conversations";
import { CollapsibleSection } from "../collapsible-section";
import { ConversationRow } from "../conversation-row";
import { DialogRow, DirectMessageList, MessageRequestsRow } from "../direct-messages";
import { useListFilters, usePlacedIds } from "../list-filters";
import { OwnSections } from "../own-sections";
import { VoiceRoomsSection } from "./voice-rooms";

export function WorkspaceLists({ orgId }: { orgId: string | null }) {
  const placed = usePlacedIds(orgId);
  const { unreadOnly } = useListFilters(orgId);
  return (
    <>
      <OwnSections orgId={orgId} unreadOnly={unreadOnly} />
      {orgId && (
        <>
          <VoiceRoomsSection orgId={orgId} />
          <SidebarChannelList orgId={orgId} placed={placed} unreadOnly={unreadOnly} />
        </>
      )}
      <PeopleSection placed={placed} />
    </>
  );
}

interface SidebarChannelListProps {
  orgId: string;
  placed: ReadonlySet<string>;
  unreadOnly: boolean;
}

function SidebarChannelList({ orgId, placed, unreadOnly }: SidebarChannelListProps) {
  const groups = useAppState(
    (state) =>
      groupChannelsByScope(communityPart(state, orgId), orgId).map(({ key, title, channels }) => {
        const ids = channels.map(({ id }) => id);
        return { key, title, ids, news: ids.filter((id) => unreadCount(state, id) > 0) };
      }),
    (one, other) => keepUnchanged(one, other) === one,
  );
  const collapsed = useAppState(({ nav }) => nav[orgId]?.collapsed);
  const browse = (
    <DialogRow
      dialog={{ kind: "channels" }}
      icon={<Compass size={18} aria-hidden />}
      label="Browse channels"
    />
  );
  if (groups.length === 0) {
    return (
      <CollapsibleSection id="::channels" title="Channels">
        <p className="sidebar-note">You haven't joined any channels in this community.</p>
        {browse}
      </CollapsibleSection>
    );
  }
  return groups.map(({ key, title, ids, news }, at) => (
    <Fragment key={key}>
      <CollapsibleSection
        id={key}
        title={title}
        count={news.filter((id) => !placed.has(id)).length}
        synced={{ workspaceId: orgId, collapsed: collapsed?.includes(key) ?? false }}
      >
        <ul className="plain-list">
          {ids
            .filter((id) => !placed.has(id))
            .map((id) => (
              <li key={id}>
                <ConversationRow id={id} hideRead={unreadOnly} />
              </li>
            ))}
        </ul>
      </CollapsibleSection>
      {at === 0 && browse}
    </Fragment>
  ));
}

function PeopleSection({ placed }: { placed: ReadonlySet<string> }) {
  const text = useText();
  return (
    <CollapsibleSection id="people" title={text("side_direct_messages")}>
      <MessageRequestsRow />
      <ConnectionRequestsRow />
      <DirectMessageList without={placed} />
      <DialogRow
        dialog={{ kind: "new" }}
        icon={<PenSquare size={18} aria-hidden />}
        label={text("side_new_message")}
      />
      <DialogRow
        dialog={{ kind: "newGroup" }}
        icon={<UsersRound size={18} aria-hidden />}
        label="New group"
      />
    </CollapsibleSection>
  );
}

function ConnectionRequestsRow() {
  const text = useText();
  const dialogs = useShellDialogs();
  const waiting = useIncomingRequestCount();
  if (waiting === 0) return null;
  return (
    <button
      type="button"
      className="list-row"
      aria-label={`Connection requests, ${waiting} waiting`}
      onClick={() => dialogs.open({ kind: "connections" })}
    >
      <UserPlus size={18} aria-hidden />
      <span className="list-row-name">{text("side_connection_requests")}</span>
      <CountMark count={waiting} kind="direct" />
    </button>
  );
}
