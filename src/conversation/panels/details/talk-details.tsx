/** A direct conversation or a group: who it is with, what it holds, and its settings. */
import { Search, ShieldCheck, UserPlus, UserRound, UsersRound } from "lucide-react";
import { useState } from "react";
import { otherDmMember } from "../../../application/lists/conversation-names";
import { navigateTo } from "../../../application/navigation/routes";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { GroupAvatar } from "../../../application/ui/pictures/user-photos";
import { formatMemberCount } from "../../../i18n/numbers";
import { useText } from "../../../i18n/text";
import { UserAvatar } from "../../../people/look/user-avatar";
import { UserDisplayName } from "../../../people/look/user-name";
import { presenceText } from "../../../people/presence";
import { openProfileCard } from "../../../people/profile/open-profile";
import { useConversationTitle } from "../../conversation-head";
import { AddPeopleDialog } from "../../groups/add-people-dialog";
import NewGroupDialog from "../../groups/new-group-dialog";
import { NotificationsCard } from "../../groups/notifications-card";
import { useConversationMembers } from "../members/use-conversation-members";
import { Panel, PanelBody } from "../panel";
import type { PanelProps } from "../panel-place";
import { SecurityDialog } from "../security/security-dialog";
import { type DetailsAction, DetailsActions, DetailsHero } from "./details-head";
import { DetailsRow } from "./details-row";
import { DetailsTabs } from "./details-tabs";
import { InfoCard } from "./info-card";
import { MembersTab } from "./members-tab";
import { useMuteAction } from "./use-mute-action";
import "./talk-details.css";

/**
 * Gathers everything the panel needs before rendering: the other person, the members, the mute
 * state and the list of actions. Groups and direct conversations share the actions, tabs and
 * settings, and differ in the head and in which actions are added.
 */
export function TalkDetails({ conversation, section, onClose }: PanelProps) {
  const text = useText();
  const { userId } = useEngine().device;
  const title = useConversationTitle(conversation);
  // One value for all three dialogs, so at most one is open at a time. "group" also needs other to
  // be known, otherwise nothing is rendered for it.
  const [dialog, setDialog] = useState<"add" | "security" | "group" | null>(null);
  const mute = useMuteAction(conversation);
  // The add dialog gets the ids of these members, or an empty list while they aren't there yet,
  // and calls reload once people were added.
  const { members, reload } = useConversationMembers(conversation);
  const { id: conversationId, type, memberCount, photoRev, canManage } = conversation;
  // Undefined when there is no other person. The picture then falls back to the user's own id with
  // colour 0, the title stays plain text, and no profile action is added.
  const otherId = otherDmMember(conversation, userId)?.id;
  // Picks one user out of the state instead of the whole table. The picture takes its colour and
  // photo from here without waiting for the members.
  const known = useAppState(({ users }) => (otherId ? users[otherId] : undefined));
  // Stricter than known: the person must also be among the loaded members. Until then the
  // username, pronouns and presence lines are left out, and so is the row for a new group,
  // although the picture may already be there.
  const other = members?.some(({ id }) => id === otherId) ? known : undefined;
  const close = () => setDialog(null);

  // Built anew on each render, which is why the pushes below can change it. The order is search,
  // mute, then profile and add where they apply, and security last. A group the user may manage,
  // with no otherId, gets Search, Mute, Add, Security.
  const actions: DetailsAction[] = [
    {
      label: "Search",
      icon: <Search size={18} aria-hidden />,
      // Keeps the section the panel was opened in, so the search opens for the same conversation
      // in the same place.
      onClick: () => navigateTo({ section, conversationId, panel: "search" }),
    },
    mute,
  ];
  // This check also narrows otherId to a string for the click handler below.
  if (otherId) {
    actions.push({
      label: "Profile",
      icon: <UserRound size={18} aria-hidden />,
      // The anchor comes from the action's caller and is passed on to the profile card.
      onClick: (anchor) => openProfileCard(otherId, title, { anchor }),
    });
  }
  // Both conditions are needed: canManage alone would offer adding people outside a group too.
  if (type === "GROUP" && canManage) {
    actions.push({
      label: "Add",
      icon: <UserPlus size={18} aria-hidden />,
      onClick: () => setDialog("add"),
    });
  }
  actions.push({
    label: "Security",
    icon: <ShieldCheck size={18} aria-hidden />,
    onClick: () => setDialog("security"),
  });
  // The dialogs stand beside the body inside the panel, and exist only while chosen, so their own
  // state starts fresh each time one is opened.
  return (
    <Panel title="Details" subtitle={title} onClose={onClose}>
      <PanelBody>
        {type === "GROUP" ? (
          <DetailsHero
            picture={
              <GroupAvatar conversationId={conversationId} name={title} photoRev={photoRev} size={72} />
            }
            title={title}
            lines={[formatMemberCount(memberCount)]}
          />
        ) : (
          <DetailsHero
            picture={
              <UserAvatar
                userId={otherId ?? userId}
                name={title}
                colorIndex={known?.avatarColor ?? 0}
                photoRev={known?.photoRev}
                size={72}
              />
            }
            title={otherId ? <UserDisplayName userId={otherId} name={title} withMarks /> : title}
            lines={[
              other && [`@${other.username}`, other.pronouns].filter(Boolean).join(" · "),
              other && presenceText(text, other.presence, other.online),
            ]}
          />
        )}
        <DetailsActions actions={actions} />
        {other && (
          <DetailsRow
            icon={UsersRound}
            title="New group"
            hint={`Start a group with ${other.displayName}`}
            onClick={() => setDialog("group")}
          />
        )}
        <DetailsTabs
          conversation={conversation}
          section={section}
          members={<MembersTab conversation={conversation} />}
        />
        <h2 className="group-heading talk-details-settings">Settings</h2>
        <InfoCard conversation={conversation} />
        <NotificationsCard conversation={conversation} />
      </PanelBody>
      {dialog === "security" && <SecurityDialog conversation={conversation} onClose={close} />}
      {dialog === "group" && other && (
        <NewGroupDialog initial={[{ ...other, photoRev: other.photoRev ?? null }]} onClose={close} />
      )}
      {dialog === "add" && (
        <AddPeopleDialog
          conversation={conversation}
          memberIds={members?.map(({ id }) => id) ?? []}
          onAdded={reload}
          onClose={close}
        />
      )}
    </Panel>
  );
}
