/** Everybody in a conversation, with what they are there, and the way to write to them. */
import { MessageCircle, UserMinus, UserPlus } from "lucide-react";
import { useState } from "react";
import type { Conversation } from "../../../application/records/conversations";
import type { KnownUser } from "../../../application/state/app-state";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { SkeletonRows } from "../../../application/ui/skeleton";
import { openProfileCard } from "../../../people/open-profile";
import { UserAvatar } from "../../../people/user-avatar";
import { UserDisplayName } from "../../../people/user-name";
import { AddPeopleDialog } from "../../groups/add-people-dialog";
import { RemoveMemberDialog } from "../../groups/remove-member-dialog";
import { LongRows } from "../long-rows";
import { CommunityOwnerBadge, writeTo } from "../members/member-row";
import { type Membership, useConversationMembers } from "../members/use-conversation-members";
import "./members-tab.css";

interface MembersTabProps {
  conversation: Conversation;
  /** Offers to add people. */
  showAdd?: boolean;
}

export function MembersTab({ conversation, showAdd = false }: MembersTabProps) {
  const { members, error, reload } = useConversationMembers(conversation);
  const [isAdding, setAdding] = useState(false);
  const { type, orgId, memberCount, canManage } = conversation;
  const [leaving, setLeaving] = useState<KnownUser | null>(null);
  const row = (member: Membership) => (
    <MemberLine
      key={member.id}
      member={member}
      inCommunity={orgId !== null}
      onRemove={type === "GROUP" && canManage ? setLeaving : undefined}
    />
  );
  return (
    <section aria-label="Members">
      <h3 className="group-heading">
        Members · {memberCount}
        {showAdd && canManage && (
          <button
            type="button"
            className="icon-button"
            aria-label="Add people"
            onClick={() => setAdding(true)}
          >
            <UserPlus size={16} aria-hidden />
          </button>
        )}
      </h3>
      {error && (
        <p className="panel-note" role="alert">
          {error}
        </p>
      )}
      {members ? <LongRows items={members} row={row} /> : !error && <SkeletonRows of="people" />}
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
          group={conversation}
          member={leaving}
          onRemoved={reload}
          onClose={() => setLeaving(null)}
        />
      )}
    </section>
  );
}

interface MemberLineProps {
  member: Membership;
  inCommunity: boolean;
  /** For those who may. */
  onRemove?: (user: KnownUser) => void;
}

function MemberLine({ member, inCommunity, onRemove }: MemberLineProps) {
  const engine = useEngine();
  const { id, role, orgRole } = member;
  const user = useAppState(({ users }) => users[id]);
  if (!user) return null;
  const isMe = id === engine.device.userId;
  const { displayName, username, avatarColor, photoRev, online, presence } = user;
  const places = [
    `@${username}`,
    role === "ADMIN" && "admin",
    orgRole && orgRole !== "MEMBER" && orgRole.toLowerCase(),
  ];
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
            onClick={(event) => openProfileCard(id, displayName, { anchor: event.currentTarget })}
          >
            <UserDisplayName userId={id} name={displayName} />
          </button>
          {isMe && <span> (you)</span>}
          {inCommunity && orgRole === "OWNER" && <CommunityOwnerBadge />}
        </strong>
        <small>{places.filter(Boolean).join(" · ")}</small>
      </span>
      {!isMe && onRemove && (
        <button
          type="button"
          className="icon-button members-tab-remove"
          aria-label={`Remove ${displayName}`}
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
          onClick={() => void writeTo(engine, id)}
        >
          <MessageCircle size={18} aria-hidden />
        </button>
      )}
    </div>
  );
}
