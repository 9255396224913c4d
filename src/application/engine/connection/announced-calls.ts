/** The calls that conversations name as going on. What is known of one already says more, and stays. */
import type { CallRecord } from "../../../../contract/conversations/call-records";
import type { Conversation } from "../../../../contract/conversations/conversation-records";

type Calls = Readonly<Record<string, CallRecord>>;

export function announcedCalls(conversations: readonly Conversation[], known: Calls): Calls {
  const calls = conversations.flatMap((conversation): [string, CallRecord][] => {
    const { id, activeCall } = conversation;
    if (!activeCall) return [];
    const call = known[id];
    return [[id, call?.id === activeCall.id ? call : callIn(conversation, activeCall)]];
  });
  return Object.fromEntries(calls);
}

function callIn(
  { id: conversationId, voice }: Conversation,
  { id, video, state, startedAt }: NonNullable<Conversation["activeCall"]>,
): CallRecord {
  return {
    id,
    conversationId,
    createdBy: "",
    video,
    state,
    createdAt: startedAt,
    endedAt: null,
    endReason: null,
    voiceRoom: voice,
    hands: [],
    sharing: [],
  };
}
