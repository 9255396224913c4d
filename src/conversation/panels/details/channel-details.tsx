/** A channel: what it is about, who is in it, what it holds, and its settings. */
import { ArrowLeft, Search, Settings, ShieldCheck, UserCog, Users } from "lucide-react";
import { useState } from "react";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import { navigateTo, type Route } from "../../../application/navigation/routes";
import {
  ChannelKindIcon,
  channelChoiceOf,
  isPrivateChannel,
} from "../../../community/channels/channel-kinds";
import { PermissionsDialog } from "../../../community/permissions/overwrites-editor";
import { formatMemberCount } from "../../../i18n/numbers";
import { useText } from "../../../i18n/text";
import { EditConversationDialog } from "../../groups/edit-conversation-dialog";
import { NotificationsCard } from "../../groups/notifications-card";
import { Panel, PanelBody } from "../panel";
import type { PanelProps } from "../panel-place";
import { SecurityDialog } from "../security/security-dialog";
import { type DetailsAction, DetailsActions, DetailsHero } from "./details-head";
import { DetailsRow } from "./details-row";
import { DetailsTabs } from "./details-tabs";
import { InfoCard } from "./info-card";
import { MembersTab } from "./members-tab";
import { useMuteAction } from "./use-mute-action";

/**
 * Looked up with what channelChoiceOf returns. Privacy has no entry here, since channelKindLabel
 * works it out separately.
 */
const KIND_LABELS = {
  voice: "Voice channel",
  forum: "Forum",
  announcement: "Announcement channel",
  text: "Channel",
} as const;

/**
 * Privacy is named for the text choice alone, so a private voice channel still reads "Voice
 * channel". A private text channel whose categoryName is "Staff" gives "Private channel in Staff";
 * with a null or empty category the ending is dropped.
 */
function channelKindLabel(channel: Conversation): string {
  const choice = channelChoiceOf(channel);
  const isPrivate = choice === "text" && isPrivateChannel(channel);
  const label = isPrivate ? "Private channel" : KIND_LABELS[choice];
  return channel.categoryName ? `${label} in ${channel.categoryName}` : label;
}

/**
 * Shows either the details or, in the same place, the channel's settings. That switch is local
 * state and leaves the route alone, whereas members and search are panels of their own and are
 * reached through navigateTo.
 */
export function ChannelDetails(props: PanelProps) {
  const { conversation, section, onClose } = props;
  const text = useText();
  const { id: conversationId, name, topic, voice, memberCount, canManage } = conversation;
  const [isSettings, setSettings] = useState(false);
  const [isSecurityOpen, setSecurityOpen] = useState(false);
  const [isDescribing, setDescribing] = useState(false);
  const mute = useMuteAction(conversation);
  const title = `#${name || "channel"}`;
  // Has to stay below all the hooks above: React needs the same hooks in the same order at each
  // render, also while the settings are shown. ChannelDetails stays mounted meanwhile, so its
  // state is kept for the way back.
  if (isSettings) return <ChannelSettings {...props} title={title} onBack={() => setSettings(false)} />;

  // Returns a click handler, so nothing is navigated while rendering. Section and conversation
  // stay as they are, and only the panel differs: open("members") yields the function that goes to
  // the members.
  const open = (panel: Route["panel"]) => () => navigateTo({ section, conversationId, panel });
  const panels: DetailsAction[] = [
    { label: "Members", icon: <Users size={18} aria-hidden />, onClick: open("members") },
    { label: "Search", icon: <Search size={18} aria-hidden />, onClick: open("search") },
  ];
  // DetailsActions uses the labels as React keys, so no two actions may share one. Order here is
  // order on screen.
  const actions: DetailsAction[] = [
    // A voice channel has neither panel.
    ...(voice ? [] : panels),
    mute,
    { label: "Settings", icon: <Settings size={18} aria-hidden />, onClick: () => setSettings(true) },
  ];
  // An empty topic can be handed to DetailsHero as it is, because empty lines are left out there;
  // managers then get the button for adding one instead. Both dialogs are mounted only while their
  // flag is true, so each opening starts with fresh state of their own.
  return (
    <Panel title="Details" subtitle={title} onClose={onClose}>
      <PanelBody>
        <DetailsHero
          picture={<ChannelKindIcon {...conversation} size={30} />}
          title={name || "channel"}
          lines={[`${channelKindLabel(conversation)} · ${formatMemberCount(memberCount)}`, topic]}
        >
          {!topic && canManage && (
            <button type="button" className="button plain small" onClick={() => setDescribing(true)}>
              {text("start_add_description")}
            </button>
          )}
        </DetailsHero>
        {isDescribing && (
          <EditConversationDialog
            conversation={conversation}
            isDescribing
            onClose={() => setDescribing(false)}
          />
        )}
        <DetailsActions actions={actions} />
        <DetailsTabs
          conversation={conversation}
          section={section}
          members={
            <>
              <AccessRow channel={conversation} title={title} />
              <MembersTab conversation={conversation} showAdd />
            </>
          }
        />
        <DetailsRow
          icon={ShieldCheck}
          title="Encryption and security"
          hint="Messages here are kept on Vantro's servers"
          onClick={() => setSecurityOpen(true)}
        />
        {isSecurityOpen && (
          <SecurityDialog conversation={conversation} onClose={() => setSecurityOpen(false)} />
        )}
      </PanelBody>
    </Panel>
  );
}

/**
 * Has two ways out: onBack returns to the details by resetting the flag in ChannelDetails, and
 * onClose is the panel's own, passed through unchanged.
 */
function ChannelSettings({
  conversation,
  title,
  onBack,
  onClose,
}: PanelProps & { title: string; onBack: () => void }) {
  return (
    <Panel
      title="Channel settings"
      subtitle={title}
      tools={
        <button
          type="button"
          className="icon-button panel-back"
          aria-label="Back to the channel's details"
          onClick={onBack}
        >
          <ArrowLeft className="turns" size={18} aria-hidden />
        </button>
      }
      onClose={onClose}
    >
      <PanelBody>
        <InfoCard conversation={conversation} />
        <AccessRow channel={conversation} title={title} />
        <NotificationsCard conversation={conversation} />
      </PanelBody>
    </Panel>
  );
}

/**
 * Stands above the members and again in the settings. Each use keeps its own open state, so the
 * dialog belongs to the row that was pressed.
 */
function AccessRow({ channel, title }: { channel: Conversation; title: string }) {
  const [isOpen, setOpen] = useState(false);
  const { id, orgId, canManage } = channel;
  // Comes after useState, since hooks must run at each render, including those that show nothing.
  // Below this line orgId is known to be a non-empty string, which the dialog is given as the
  // owner of the channel's permissions.
  if (!orgId || !canManage) return null;
  return (
    <>
      <DetailsRow
        icon={UserCog}
        title="Manage channel access"
        hint="Who can see and post here, by role or person"
        onClick={() => setOpen(true)}
      />
      {isOpen && (
        <PermissionsDialog
          title={title}
          orgId={orgId}
          target={{ type: "channel", id }}
          onClose={() => setOpen(false)}
        />
      )}
    </>
  );
}
