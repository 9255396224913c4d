/** What a conversation is, since when, and how it is kept. */
import { Pencil, UserRound, UsersRound } from "lucide-react";
import { type ReactNode, useState } from "react";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import { otherDmMember } from "../../../application/lists/conversation-names";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { channelAccessOf } from "../../../community/channels/channel-access";
import { ChannelKindIcon } from "../../../community/channels/channel-kinds";
import { formatDayLabel } from "../../../i18n/dates";
import { BlockCard } from "../../groups/block-card";
import { EditConversationDialog } from "../../groups/edit-conversation-dialog";
import { GroupPhotoCard } from "../../groups/group-photo-card";
import "./info-card.css";

/**
 * The two early returns leave only channels for channelAccessOf. Were its label "Private" and the
 * scopeName "Design", the result would be "Private channel in Design"; without a scopeName it ends
 * after "channel".
 */
function typeText(conversation: Conversation): string {
  const { type, scopeName } = conversation;
  if (type === "DM") return "Direct message";
  if (type === "GROUP") return "Group";
  return `${channelAccessOf(conversation).label} channel${scopeName ? ` in ${scopeName}` : ""}`;
}

/**
 * Serves all types of conversation, and each part decides for itself whether it applies: the topic
 * to channels, the photo to groups, editing to managers of either, and blocking to the other
 * person of a direct message.
 */
export function InfoCard({ conversation }: { conversation: Conversation }) {
  const { type, topic, createdAt, canManage, name } = conversation;
  const { userId } = useEngine().device;
  const other = otherDmMember(conversation, userId);
  // The user record in the state is preferred over the one that came with the conversation. With
  // no other person the selector yields that empty value itself, and the card for blocking is left
  // out.
  const otherName = useAppState(({ users }) => other && (users[other.id] ?? other).displayName);
  return (
    <>
      <dl className="info-card">
        {type === "CHANNEL" && <Term name="Topic">{topic || "No topic"}</Term>}
        <Term name="Type">
          <TypeIcon conversation={conversation} /> {typeText(conversation)}
        </Term>
        <Term name="Created">
          <time>{formatDayLabel(createdAt)}</time>
        </Term>
        <Term name="Encryption">Kept on Vantro's servers, on all your devices</Term>
      </dl>
      {type !== "DM" && canManage && <EditButton conversation={conversation} />}
      {other && otherName && <BlockCard userId={other.id} name={otherName} />}
      {type === "GROUP" && <GroupPhotoCard group={conversation} title={name ?? "Group"} />}
    </>
  );
}

/**
 * Channels have icons by kind; of the rest, a group gets several people and a direct message one.
 */
function TypeIcon({ conversation }: { conversation: Conversation }) {
  if (conversation.type === "CHANNEL") return <ChannelKindIcon {...conversation} size={14} />;
  const Icon = conversation.type === "GROUP" ? UsersRound : UserRound;
  return <Icon size={14} aria-hidden />;
}

/**
 * A fragment and no wrapper, so that dt and dd sit directly in the dl. The direction is taken from
 * each value, as a topic may be written in any script.
 */
function Term({ name, children }: { name: string; children: ReactNode }) {
  return (
    <>
      <dt>{name}</dt>
      <dd dir="auto">{children}</dd>
    </>
  );
}

/**
 * Makes no check of its own: InfoCard renders it for managers only and not for direct messages, so
 * whatever is not a channel is a group here.
 */
function EditButton({ conversation }: { conversation: Conversation }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <button type="button" className="button secondary small info-card-edit" onClick={() => setOpen(true)}>
        <Pencil size={14} aria-hidden />
        {conversation.type === "CHANNEL" ? "Edit channel" : "Edit group"}
      </button>
      {isOpen && <EditConversationDialog conversation={conversation} onClose={() => setOpen(false)} />}
    </>
  );
}
