/** The pictures of calls and of the people in them. Each stands beside the name that it shows. */
import { useEffect } from "react";
import { ensureUser } from "../../application/engine/connection/people";
import { otherDmMember } from "../../application/lists/conversation-names";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { Avatar } from "../../application/ui/pictures/avatar";
import { GroupAvatar, UserPhotoAvatar } from "../../application/ui/pictures/user-photos";

/** The other person of a direct call, the group's photo, or the letters of the call's title. */
export function CallAvatar({ size = 96 }: { size?: number }) {
  const { userId } = useEngine().device;
  const title = useAppState(({ call }) => call.title);
  const colorIndex = useAppState(({ call }) => call.colorIndex);
  const conversation = useAppState(({ call, conversations }) => conversations[call.conversationId ?? ""]);
  const person = conversation && otherDmMember(conversation, userId);
  if (person) return <CallParticipantAvatar userId={person.id} name={title} size={size} />;
  if (conversation?.type === "GROUP") {
    return (
      <GroupAvatar
        conversationId={conversation.id}
        name={title}
        photoRev={conversation.photoRev}
        size={size}
      />
    );
  }
  return <Avatar name={title.replace(/^#/, "")} colorIndex={colorIndex} size={size} decorative />;
}

interface CallParticipantAvatarProps {
  userId: string;
  /** Shown until the person is known. */
  name: string;
  size?: number;
}

export function CallParticipantAvatar({ userId, name, size = 88 }: CallParticipantAvatarProps) {
  const engine = useEngine();
  const user = useAppState(({ users }) => users[userId]);
  const isKnown = user !== undefined;
  useEffect(() => {
    if (!isKnown) void ensureUser(engine, userId);
  }, [engine, userId, isKnown]);
  return (
    <UserPhotoAvatar
      userId={userId}
      name={user?.displayName || name}
      colorIndex={user?.avatarColor ?? 0}
      photoRev={user?.photoRev}
      size={size}
      decorative
    />
  );
}
