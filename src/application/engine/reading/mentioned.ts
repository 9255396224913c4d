/** Whether a message calls this user by name, or with everybody, as far as they let it. */
import { everyoneMentionsAllowed } from "../../../../contract/conversations/workspace-prefs";
import type { LocalMessage } from "../../messages/local-message";
import type { Engine } from "../engine";

export function whoIsCalled(
  { device, state }: Engine,
  { conversationId, outgoing, mentions, mentionAll }: LocalMessage,
): "me" | "all" | null {
  if (outgoing) return null;
  if (mentions.includes(device.userId)) return "me";
  if (!mentionAll) return null;
  const { conversations, nav } = state.get();
  const orgId = conversations[conversationId]?.orgId;
  return everyoneMentionsAllowed(orgId ? nav[orgId] : undefined) ? "all" : null;
}
