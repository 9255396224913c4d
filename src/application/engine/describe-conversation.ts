/** What a call shows and allows of the conversation that it belongs to. */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { otherDmMember } from "../lists/conversation-names";
import type { Engine } from "./engine";

export interface CallPlace {
  title: string;
  isGroup: boolean;
  /** The avatar colour of the other person. */
  colorIndex: number;
  voiceRoom: boolean;
  canModerate: boolean;
  listenOnly: boolean;
}

const PRIVATE_CALL = { isGroup: false, voiceRoom: false, canModerate: false, listenOnly: false };

export function describeConversation({ state, device }: Engine, id: string): CallPlace {
  const { conversations, users } = state.get();
  const conversation = conversations[id];
  if (!conversation || conversation.type === "DM") {
    const other = conversation && otherDmMember(conversation, device.userId);
    const title = (other && (users[other.id] ?? other).displayName) || "Call";
    return { ...PRIVATE_CALL, title, colorIndex: other?.avatarColor ?? 0 };
  }
  const { voice, canManage, canSpeak } = conversation;
  return {
    title: groupTitle(conversation),
    isGroup: true,
    colorIndex: 0,
    voiceRoom: voice,
    canModerate: voice && canManage,
    listenOnly: voice && canSpeak === false,
  };
}

function groupTitle({ type, name }: Conversation): string {
  return type === "CHANNEL" ? `#${name || "channel"}` : name || "Group";
}
