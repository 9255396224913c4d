/**
 * What the user does to messages that are there: each change shows at once and goes out as a control. What they may not
 * do changes nothing, since screens don't offer it.
 */
import { isValidReactionEmoji } from "../../media/expression-rules";
import type { LocalMessage } from "../messages/local-message";
import { parseMentions } from "../messages/mentions";
import { applyDelete, withPinned, withReaction } from "../messages/message-changes";
import { isCommunityChannel } from "../messages/posting-rules";
import { applyVote, isPollClosed } from "../messages/rich/polls";
import { postingStatusIn } from "./compose";
import { enqueueControl } from "./controls";
import { refreshPreview } from "./conversation-summaries";
import { membersOf } from "./conversations";
import type { Engine } from "./engine";
import { whenLive } from "./live-message";
import { storeAndShow } from "./message-status";

/** Adds the reaction, or takes it back. */
export async function react(engine: Engine, given: LocalMessage, emoji: string): Promise<void> {
  const message = await whenLive(engine, given);
  if (!message || !postingStatusIn(engine.state.get(), message.conversationId)?.react) return;
  const conversation = engine.state.get().conversations[message.conversationId];
  if (!isValidReactionEmoji(emoji, conversation !== undefined && isCommunityChannel(conversation))) return;
  const { userId } = engine.device;
  const add = !message.reactions[emoji]?.includes(userId);
  await storeAndShow(engine, withReaction(message, userId, emoji, add));
  await enqueueControl(engine, message.conversationId, { type: "reaction", target: message.id, emoji, add });
}

/** No option takes the vote back. */
export async function vote(
  engine: Engine,
  given: LocalMessage,
  choices: readonly string[],
  anonymous = false,
): Promise<void> {
  const message = await whenLive(engine, given);
  if (!message?.rich?.poll || isPollClosed(message.rich, Date.now())) return;
  if (!postingStatusIn(engine.state.get(), message.conversationId)?.react) return;
  const { userId } = engine.device;
  const rich = applyVote(message.rich, userId, choices, Date.now(), anonymous);
  await storeAndShow(engine, { ...message, rich });
  await enqueueControl(engine, message.conversationId, {
    type: "vote",
    target: message.id,
    choices: rich.votes?.[userId] ?? [],
    anonymous: rich.votePrivacy?.[userId] === true,
  });
}

export async function closePoll(engine: Engine, given: LocalMessage): Promise<void> {
  const message = await whenLive(engine, given);
  if (!message?.outgoing || !message.rich?.poll || !mayPost(engine, message)) return;
  await storeAndShow(engine, { ...message, rich: { ...message.rich, pollClosed: true } });
  await enqueueControl(engine, message.conversationId, { type: "poll_close", target: message.id });
}

export async function editMessage(engine: Engine, given: LocalMessage, text: string): Promise<void> {
  const message = await whenLive(engine, given);
  const trimmed = text.trim();
  if (!message?.outgoing || message.deleted || trimmed === "" || !mayPost(engine, message)) return;
  const { conversationId } = message;
  const mentions = await mentionedIn(engine, conversationId, trimmed);
  await storeAndShow(engine, { ...message, text: trimmed, editedAt: Date.now(), mentions });
  await refreshPreview(engine, conversationId);
  await enqueueControl(engine, conversationId, {
    type: "edit",
    target: message.id,
    text: trimmed,
    mentions,
  });
}

async function mentionedIn(engine: Engine, conversationId: string, text: string): Promise<string[]> {
  const conversation = engine.state.get().conversations[conversationId];
  if (!conversation || conversation.type === "DM" || !text.includes("@")) return [];
  const members = await membersOf(engine, conversationId).catch(() => []);
  return parseMentions(text, members, false, engine.device.userId).ids;
}

/** `asModerator` is for the messages of others. */
export async function deleteForEveryone(
  engine: Engine,
  given: LocalMessage,
  asModerator = false,
): Promise<void> {
  const message = await whenLive(engine, given);
  if (!message || (message.outgoing && !mayPost(engine, message))) return;
  const deleted = applyDelete(message, engine.device.userId, asModerator);
  if (!deleted) return;
  await storeAndShow(engine, deleted);
  await refreshPreview(engine, message.conversationId);
  await enqueueControl(engine, message.conversationId, { type: "delete", target: message.id });
}

export async function setPinned(
  engine: Engine,
  given: LocalMessage,
  pinned: boolean,
  asModerator = false,
): Promise<void> {
  const message = await whenLive(engine, given);
  if (!message || !(asModerator || mayPost(engine, message))) return;
  await storeAndShow(engine, withPinned(message, pinned));
  await enqueueControl(engine, message.conversationId, { type: "pin", target: message.id, pinned });
}

function mayPost({ state }: Engine, { conversationId }: LocalMessage): boolean {
  return postingStatusIn(state.get(), conversationId)?.post ?? false;
}
