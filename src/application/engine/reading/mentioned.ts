/** Whether a message calls this user by name, or with everybody, as far as they let it. */
import { hearsEveryone } from "../../../../contract/conversations/notify-rules";
import type { LocalMessage } from "../../messages/local-message";
import { workspaceIdFor } from "../../preferences/arrangement";
import type { Engine } from "../engine";

export function whoIsCalled(
  engine: Engine,
  { conversationId, outgoing, mentions, mentionAll }: LocalMessage,
): "me" | "all" | null {
  if (outgoing) return null;
  if (mentions.includes(engine.device.userId)) return "me";
  return mentionAll && hearsCallsForAll(engine, conversationId) ? "all" : null;
}

export function hearsCallsForAll({ state }: Engine, conversationId: string): boolean {
  const { conversations, nav } = state.get();
  const { orgId = null, categoryId = null } = conversations[conversationId] ?? {};
  return hearsEveryone(nav[workspaceIdFor({ orgId })], conversationId, categoryId);
}
