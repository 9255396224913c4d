/** Everybody in a conversation, with what they are there, and the way to write to them. */
import { MessageCircle, UserMinus, UserPlus } from "lucide-react";
import { useState } from "react";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import type { KnownUser } from "../../../application/state/app-state";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { ErrorBanner } from "../../../application/ui/forms/forms";
import { LongList } from "../../../application/ui/lists/long-list";
import { SkeletonRows } from "../../../application/ui/skeleton";
import { useCommunityMemberDisplay } from "../../../community/members/member-display";
import { UserAvatar } from "../../../people/look/user-avatar";
import { UserDisplayName } from "../../../people/look/user-name";
import { openProfileCard } from "../../../people/profile/open-profile";
import { AddPeopleDialog } from "../../groups/add-people-dialog";
import { RemoveMemberDialog } from "../../groups/remove-member-dialog";
import { CommunityOwnerBadge, writeOrTell } from "../members/member-row";
import { type Membership, useConversationMembers } from "../members/use-conversation-members";
import "./members-tab.css";

interface MembersTabProps {
  conversation: Conversation;
  /** Offers to add people. */
  showAdd?: boolean;
}

/**
 * Brings together the list of members and the two dialogs that change it. Both dialogs are given
 * reload, so the list is fetched again after somebody was added or removed.
 */
export function MembersTab({ conversation, showAdd = false }: MembersTabProps) {
  const { state } = useEngine();
  const { members, error, reload } = useConversationMembers(conversation);
  const [isAdding, setAdding] = useState(false);
  // The number in the heading is the conversation's own, so it is there before the list has been
  // loaded.
  const { type, kind, orgId, memberCount, canManage } = conversation;
  // Any other channel is open: whoever is taken out can come in again.
  const mayRemove = canManage && (type === "GROUP" || kind === "PRIVATE");
  // Says both whether the dialog for removing is open and for whom; null means closed.
  const [leaving, setLeaving] = useState<KnownUser | null>(null);
  // Nicknames belong to a community, so groups and direct messages ask with null.
  const { nicknames } = useCommunityMemberDisplay(type === "CHANNEL" ? orgId : null);
  // Gives LongList the name that the row shows: the nickname, else the display name, and an empty
  // string for a user not in the state. This is a plain read of the state and no hook, so it can
  // be called for any number of members.
  const nameOf = ({ id }: Membership) => nicknames.get(id) ?? state.get().users[id]?.displayName ?? "";
  // Leaving onRemove undefined is what hides the button for removing. Otherwise the row calls
  // setLeaving with its user, and that opens the dialog.
  const row = (member: Membership) => (
    <MemberLine
      member={member}
      orgId={orgId}
      nickname={nicknames.get(member.id)}
      onRemove={mayRemove ? setLeaving : undefined}
    />
  );
  // Until the members arrive there is a skeleton, but not beside an error, where it would promise
  // a list that is not coming. Should an error occur with members already there, the list stays
  // below the banner.
  return (
    <section aria-label="Members">
      <h2 className="group-heading">
        Members · {memberCount}
        {showAdd && canManage && (
          <button
            type="button"
            className="icon-button"
            aria-label="Add people"
            title="Add people"
            onClick={() => setAdding(true)}
          >
            <UserPlus size={16} aria-hidden />
          </button>
        )}
      </h2>
      <ErrorBanner text={error} />
      {members ? (
        <LongList label="People" items={members} keyOf={idOf} nameOf={nameOf} row={row} />
      ) : (
        !error && <SkeletonRows of="people" />
      )}
      {isAdding && (
        <AddPeopleDialog
          conversation={conversation}
          memberIds={members?.map(({ id }) => id) ?? []}
          onAdded={reload}
          onClose={() => setAdding(false)}
        />
      )}
      {leaving && (
        <RemoveMemberDialog
          conversation={conversation}
          member={leaving}
          onRemoved={reload}
          onClose={() => setLeaving(null)}
        />
      )}
    </section>
  );
}

/**
 * Outside the component, so that LongList gets the same function at each render. Standing below
 * its use does no harm, because MembersTab reads it only when it renders, after the module has
 * run.
 */
const idOf = ({ id }: Membership) => id;

interface MemberLineProps {
  member: Membership;
  /** Null outside communities. */
  orgId: string | null;
  /**
   * Undefined for whoever has none; the user's own display name is shown then.
   */
  nickname: string | undefined;
  /** For those who may. */
  onRemove?: (user: KnownUser) => void;
}

/**
 * Each row reads its own user from the state, so a change of name, photo or presence reaches it
 * without loading the list of members again.
 */
function MemberLine({ member, orgId, nickname, onRemove }: MemberLineProps) {
  const engine = useEngine();
  const { id, role, orgRole } = member;
  const user = useAppState(({ users }) => users[id]);
  // A member whose user is not in the state gets an empty row. The check follows the hooks, which
  // must run in either case.
  if (!user) return null;
  const isMe = id === engine.device.userId;
  const { username, avatarColor, photoRev, online, presence } = user;
  const displayName = nickname ?? user.displayName;
  const places = [
    `@${username}`,
    role === "ADMIN" && "admin",
    orgRole && orgRole !== "MEMBER" && orgRole.toLowerCase(),
  ];
  // One's own row has neither button, since nobody writes to or removes themselves here. The name
  // is a button too, and hands itself over as the anchor for the profile card. The owner's badge
  // needs an orgId, so it stays away outside communities.
  return (
    <div className="person-row members-tab-row">
      <UserAvatar
        userId={id}
        name={displayName}
        colorIndex={avatarColor}
        photoRev={photoRev}
        online={online}
        presence={presence}
        size={32}
      />
      <span className="two-lines">
        <strong className="member-row-name">
          <button
            type="button"
            onClick={(event) => openProfileCard(id, displayName, { orgId, anchor: event.currentTarget })}
          >
            <UserDisplayName userId={id} name={displayName} />
          </button>
          {isMe && <span> (you)</span>}
          {orgId !== null && orgRole === "OWNER" && <CommunityOwnerBadge />}
        </strong>
        <small>{places.filter(Boolean).join(" · ")}</small>
      </span>
      {!isMe && onRemove && (
        <button
          type="button"
          className="icon-button members-tab-remove"
          aria-label={`Remove ${displayName}`}
          title="Remove"
          onClick={() => onRemove(user)}
        >
          <UserMinus size={18} aria-hidden />
        </button>
      )}
      {!isMe && (
        <button
          type="button"
          className="icon-button"
          aria-label={`Message ${displayName}`}
          title="Message"
          onClick={() => void writeOrTell(engine, id)}
        >
          <MessageCircle size={18} aria-hidden />
        </button>
      )}
    </div>
  );
}
