/** The members of a group or a channel, in the groups of their community. */

import { useCallback, useMemo, useState } from "react";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import type { KnownUser } from "../../../application/state/app-state";
import { shallowEqual, useAppState } from "../../../application/state/engine-context";
import { selector } from "../../../application/state/selector";
import { Facts } from "../../../application/ui/facts";
import { GroupedList, type RowGroup } from "../../../application/ui/lists/long-list";
import { usePointing } from "../../../application/ui/lists/use-pointing";
import { SkeletonRows } from "../../../application/ui/skeleton";
import { type MemberDisplayInfo, useCommunityMemberDisplay } from "../../../community/members/member-display";
import type { MemberRecord } from "../../../community/org-records";
import type { TextKey } from "../../../i18n/catalog/keys";
import { formatCount } from "../../../i18n/numbers";
import { type Translate, useText } from "../../../i18n/text";
import { IdentityGlyph } from "../../../people/look/badges";
import { namePaintStyle } from "../../../people/look/name-paint";
import { Panel, PanelBody } from "../panel";
import type { PanelProps } from "../panel-place";
import { groupMembers, holdsOwner, type Member, type MemberGroup, roleColors } from "./member-groups";
import { MEMBER_PANEL_ID } from "./member-panel-place";
import { MemberRow } from "./member-row";
import { type Membership, useConversationMembers } from "./use-conversation-members";
import "./member-list-panel.css";

const GROUP_NAMES: Readonly<Record<string, TextKey & `people_${string}`>> = {
  admin: "people_admin",
  online: "people_online",
  bots: "people_bots",
  offline: "people_offline",
};

export function MemberListPanel({ conversation, onClose }: PanelProps) {
  const text = useText();
  const { members: memberships, error } = useConversationMembers(conversation);
  return (
    <Panel
      id={MEMBER_PANEL_ID}
      title={text("people_members")}
      onClose={onClose}
      closeLabel={text("people_hide_members")}
      className="docked"
    >
      <PanelBody>
        {memberships ? (
          <Groups conversation={conversation} memberships={memberships} />
        ) : error ? (
          <p className="panel-note" role="status">
            {error}
          </p>
        ) : (
          <SkeletonRows of="people" count={8} />
        )}
      </PanelBody>
    </Panel>
  );
}

interface GroupsProps {
  conversation: Conversation;
  memberships: readonly Membership[];
}

function Groups({ conversation, memberships }: GroupsProps) {
  const text = useText();
  const orgId = conversation.type === "CHANNEL" ? conversation.orgId : null;
  const display = useCommunityMemberDisplay(orgId);
  const people = useMemo(() => withBots(memberships, display.bots), [memberships, display]);
  const usersOf = useMemo(
    () => selector(["users"], ({ users }) => people.map(({ id }) => users[id])),
    [people],
  );
  const users = useAppState(usersOf, shallowEqual);
  const groups = useMemo(() => {
    const members = people.flatMap((person, at) => describeMember(person, users[at], display));
    return groupMembers(members, (userId) => display.roles.get(userId) ?? []).map((group) =>
      describeGroup(group, text),
    );
  }, [people, users, display, text]);
  const row = useCallback(
    (member: Member) => (
      <MemberRow member={member} colors={roleColors(display.roles.get(member.id) ?? [])} orgId={orgId} />
    ),
    [display, orgId],
  );
  // In a large community somebody always comes online or goes, and the others would move under the hand.
  const { isPointing, pointing } = usePointing();
  const [shown, show] = useState({ people, groups });
  if (shown.groups !== groups && !(isPointing && shown.people === people)) show({ people, groups });
  return (
    <div {...pointing}>
      <GroupedList groups={shown.groups} keyOf={idOf} nameOf={nameOf} row={row} />
    </div>
  );
}

const idOf = ({ id }: Member) => id;
const nameOf = ({ displayName }: Member) => displayName;

type Person = Membership | MemberRecord;

/** The community's bots are there for every channel. */
function withBots(memberships: readonly Membership[], bots: readonly MemberRecord[]): readonly Person[] {
  const ids = new Set(memberships.map(({ id }) => id));
  return [...memberships, ...bots.filter(({ id }) => !ids.has(id))];
}

/** What is known of somebody now counts more than what the community told of them. */
function describeMember(
  person: Person,
  known: KnownUser | undefined,
  { nicknames }: MemberDisplayInfo,
): Member[] {
  const user = known ?? ("username" in person ? person : null);
  if (!user) return [];
  const { id, orgRole } = person;
  return [{ ...user, displayName: nicknames.get(id) ?? user.displayName, orgRole }];
}

function describeGroup(group: MemberGroup, text: Translate): RowGroup<Member> {
  const { key, role, members } = group;
  const name = GROUP_NAMES[key];
  const label = role?.name ?? (name ? text(name) : key);
  const count = formatCount(members.length);
  const glyph = holdsOwner(group) ? "owner" : "role";
  const heading = (
    <h2
      className="group-heading member-list-panel-group"
      style={namePaintStyle(role?.color ? [role.color] : null)}
    >
      {(role || key === "admin" || key === "bots") && (
        <IdentityGlyph kind={key === "bots" ? "bot" : glyph} size={14} />
      )}
      <span>
        <Facts of={[label, count]} between=" — " />
      </span>
    </h2>
  );
  return { key, label: `${label}, ${count}`, heading, items: members };
}
