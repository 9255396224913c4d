/** A conversation's name and picture, as screens outside of it show them. */
import { conversationDisplayName, otherDmMember } from "../../application/lists/conversation-names";
import type { AppState } from "../../application/state/app-state";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { GroupAvatar } from "../../application/ui/pictures/user-photos";
import { PersonAvatar } from "../../people/person-summary";
import { ChannelKindIcon } from "./channel-kinds";

export function conversationTitle(
  { conversations, users }: Pick<AppState, "conversations" | "users">,
  id: string,
  ownId: string,
): string {
  const conversation = conversations[id];
  if (!conversation) return "A conversation";
  const name = conversationDisplayName(conversation, ownId, users);
  return conversation.type === "CHANNEL" ? `#${name}` : name;
}

/** Many communities have a #general. */
export function communityName({ conversations, orgs }: Pick<AppState, "conversations" | "orgs">, id: string) {
  return orgs.find((org) => org.id === conversations[id]?.orgId)?.name;
}

interface TitleInCommunityProps {
  title: string;
  community: string | undefined;
}

export function TitleInCommunity({ title, community }: TitleInCommunityProps) {
  if (!community) return title;
  return (
    <>
      <bdi>{title}</bdi>{" "}
      <small>
        <bdi>{community}</bdi>
      </small>
    </>
  );
}

interface ConversationIconProps {
  id: string;
  size?: number;
  /** With the dot that tells whether the person is there. */
  withPresence?: boolean;
}

export function ConversationIcon({ id, size = 28, withPresence = false }: ConversationIconProps) {
  const { device } = useEngine();
  const conversation = useAppState(({ conversations }) => conversations[id]);
  const isRules = useAppState(
    ({ orgs }) => orgs.find((org) => org.id === conversation?.orgId)?.rulesChannel?.channelId === id,
  );
  const other = useAppState(({ users }) => {
    const member = conversation && otherDmMember(conversation, device.userId);
    return member && (users[member.id] ?? member);
  });
  const name = useAppState((state) => conversationTitle(state, id, device.userId));
  if (!conversation) return null;
  if (conversation.type === "CHANNEL") return <ChannelKindIcon {...conversation} rules={isRules} size={18} />;
  if (conversation.type === "GROUP" || !other) {
    return <GroupAvatar conversationId={id} name={name} photoRev={conversation.photoRev} size={size} />;
  }
  return <PersonAvatar person={other} size={size} withPresence={withPresence} />;
}
