import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { AppState } from "../state/app-state";

type Member = NonNullable<Conversation["members"]>[number];

/** The person on the other side of a direct message; null when it is the user's own notes, or nobody is known. */
export function otherDmMember(conversation: Conversation, ownId: string): Member | null {
  if (conversation.type !== "DM") return null;
  return conversation.members?.find(({ id }) => id !== ownId) ?? null;
}

/** How a conversation is called in lists and titles. */
export function conversationDisplayName(
  conversation: Conversation,
  ownId: string,
  users: AppState["users"],
): string {
  if (conversation.type === "CHANNEL") return conversation.name || "channel";
  if (conversation.type === "GROUP") return conversation.name || "Group";
  const other = otherDmMember(conversation, ownId);
  return (other && (users[other.id] ?? other).displayName) || "Direct message";
}
