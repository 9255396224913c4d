/** Making groups, and letting people into groups and private channels, and out. */
import { ConversationAnswer } from "../../../contract/conversations/conversation-records";
import type { ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";
import { enterConversation } from "../../application/engine/conversations";
import type { Engine } from "../../application/engine/engine";
import { acceptGone } from "./channels-api";

/** Answers the new group's id. `requestId` stays the same while one group is being tried for. */
export async function createGroup(
  engine: Engine,
  name: string,
  memberIds: readonly string[],
  requestId: string,
): Promise<string> {
  const body = { name: name.trim(), memberIds, requestId };
  const place = "/v1/conversations/group";
  const { conversation } = await engine.api.json("POST", place, ConversationAnswer, { body });
  return enterConversation(engine, conversation);
}

export async function addMember({ api }: ApiOwner, conversationId: string, userId: string): Promise<void> {
  const body = { role: "MEMBER" };
  await api.call("PUT", path`/v1/conversations/${conversationId}/members/${userId}`, { body });
}

export async function removeFromConversation(
  { api }: ApiOwner,
  conversationId: string,
  userId: string,
): Promise<void> {
  await api.call("DELETE", path`/v1/conversations/${conversationId}/members/${userId}`).catch(acceptGone);
}
