/**
 * What the user does to messages that are there: each change shows at once and goes out as a control. What they may not
 * do changes nothing, since screens don't offer it.
 */
import { isValidReactionEmoji } from "../../../../contract/messages/expression-rules";
import { withoutPiles } from "../../../../contract/reading/outside-json";
import type { LocalMessage } from "../../messages/local-message";
import { parseMentions } from "../../messages/mentions";
import { applyDelete, hasReacted, withPinned, withReaction, withVotes } from "../../messages/message-changes";
import { isCommunityChannel } from "../../messages/posting-rules";
import { isPollClosed } from "../../messages/rich/polls";
import { withChangedThread } from "../../state/state-changes";
import { membersOf } from "../conversation-members";
import type { Engine } from "../engine";
import { refreshPreview } from "../reading/conversation-summaries";
import { postingStatusIn } from "./compose";
import { enqueueControl } from "./controls";
import { forgetMessages } from "./forgetting";
import { whenLive } from "./live-message";
import { changeMessage } from "./message-status";
import { tellNotChanged } from "./not-sent";

/** Adds the reaction, or takes it back. */
export async function react(engine: Engine, given: LocalMessage, emoji: string): Promise<void> {
  const message = await whenLive(engine, given);
  // A conversation without a posting status counts as one without the right to react, so nothing
  // changes and nothing goes out.
  if (!message || !postingStatusIn(engine.state.get(), message.conversationId)?.react) return;
  const conversation = engine.state.get().conversations[message.conversationId];
  // Which emoji pass depends on whether this is a community channel. A conversation missing from
  // the state is held to the rules of an ordinary one.
  if (!isValidReactionEmoji(emoji, conversation !== undefined && isCommunityChannel(conversation))) return;
  const { userId } = engine.device;
  // Whether to add or take back is decided on the message as it stands when the change is made,
  // not on `given`, which a screen may have held for a while.
  const changed = await changeMessage(engine, message.id, (current) =>
    withReaction(current, userId, emoji, !hasReacted(current, userId, emoji)),
  );
  if (!changed) return;
  // Read from the changed message, so the control says what was really done: had the user no 👍
  // before, they have it now and `add` is true; had they one, it is gone and `add` is false.
  const add = hasReacted(changed, userId, emoji);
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
  // Voting hangs on the right to react, while closing a poll hangs on the right to post.
  if (!message || !postingStatusIn(engine.state.get(), message.conversationId)?.react) return;
  const { userId } = engine.device;
  const now = Date.now();
  // The poll may have closed since the screen was drawn, so this is checked on the current
  // message. Null leaves the message as it is, and then no control goes out either.
  const voted = await changeMessage(engine, message.id, (current) => {
    const isClosed = current.rich !== null && isPollClosed(current.rich, now);
    return isClosed ? null : withVotes(current, [{ voterId: userId, choices, anonymous, time: now }]);
  });
  if (!voted) return;
  // The control repeats what the message holds after `withVotes`, not the choices that were passed
  // in, so that others count the same vote as this device. Without an entry for the user it
  // carries an empty list, which takes the vote back.
  await enqueueControl(engine, message.conversationId, {
    type: "vote",
    target: message.id,
    choices: voted.rich?.votes?.[userId] ?? [],
    anonymous: voted.rich?.votePrivacy?.[userId] === true,
  });
}

/**
 * Only the sender of the poll gets past the check of `outgoing`, and only while they may still
 * post.
 */
export async function closePoll(engine: Engine, given: LocalMessage): Promise<void> {
  const message = await whenLive(engine, given);
  if (!message?.outgoing || !mayPost(engine, message)) return;
  // A message without a poll gives null and stays untouched. Both spreads are needed: the inner
  // one keeps the poll and its votes beside the new flag.
  const closed = await changeMessage(engine, message.id, (current) =>
    current.rich?.poll ? { ...current, rich: { ...current.rich, pollClosed: true } } : null,
  );
  if (closed)
    await enqueueControl(engine, message.conversationId, { type: "poll_close", target: message.id });
}

/**
 * Text that is blank after trimming is ignored and doesn't delete the message. The same trimmed
 * text is stored here and sent in the control.
 */
export async function editMessage(engine: Engine, given: LocalMessage, text: string): Promise<void> {
  const message = await whenLive(engine, given);
  const trimmed = withoutPiles(text.trim());
  if (!message?.outgoing || trimmed === "") return;
  if (!maySaveEdit(engine, message)) return;
  const { id, conversationId } = message;
  // Loading the members takes time, so it is done before the change, whose callback must answer at
  // once. The message may be deleted meanwhile, which is why the callback looks at `deleted`
  // again.
  const mentions = await mentionedIn(engine, conversationId, trimmed);
  const edited = await changeMessage(engine, id, (current) =>
    current.deleted ? null : { ...current, text: trimmed, editedAt: Date.now(), mentions },
  );
  if (!edited) return;
  // The preview is refreshed after the change, since the edited message may be the one it shows.
  await refreshPreview(engine, conversationId);
  await enqueueControl(engine, conversationId, { type: "edit", target: id, text: trimmed, mentions });
}

/** It may have ended while the words were written, and then their person is told. */
export function maySaveEdit(engine: Engine, message: LocalMessage): boolean {
  const isOpen = mayPost(engine, message);
  if (!isOpen) {
    const { id: messageId, conversationId, threadRootId } = message;
    const text = "Your edit wasn't saved. You can't post in this conversation.";
    tellNotChanged(engine, { conversationId, threadRootId, messageId }, text);
  }
  return isOpen;
}

/**
 * Answers the ids mentioned in the text. Direct messages, unknown conversations and text without
 * "@" give none, and spare the loading of members. If the members can't be loaded the list is
 * empty too, so the edit is saved without mentions instead of failing.
 */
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
  if (!message) return;
  if (message.status === "FAILED") return await discardFailed(engine, message);
  // The right to post is asked only for own messages. For those of others, `applyDelete` decides
  // by the user's id and `asModerator`.
  if (message.outgoing && !mayPost(engine, message)) return;
  const { id, conversationId } = message;
  // A message without a service time was still on its way. Deleted, it has nothing left to wait
  // for, so its status becomes SENT; one that has a time keeps its status.
  const deleted = await changeMessage(engine, id, (current) => {
    const cleared = applyDelete(current, engine.device.userId, asModerator);
    return cleared && { ...cleared, status: cleared.serverTs === null ? "SENT" : cleared.status };
  });
  if (!deleted) return;
  // One that still waits isn't sent any more. The service may have it all the same, if only its answer was lost.
  await engine.store.removeOutbox(id);
  await refreshPreview(engine, conversationId);
  await enqueueControl(engine, conversationId, { type: "delete", target: id });
}

/** Nobody else has seen it: it goes without a trace, wherever the user may write by now. */
async function discardFailed(
  engine: Engine,
  { id, conversationId, threadRootId }: LocalMessage,
): Promise<void> {
  // The message must be gone before the preview is refreshed, or the preview could still pick it.
  await forgetMessages(engine, (message) => message.id === id);
  // Only a reply in a thread has a root, and then the conversation's threads are marked as
  // changed.
  if (threadRootId !== null) engine.state.update((state) => withChangedThread(state, conversationId));
  await refreshPreview(engine, conversationId);
  // The service may have it all the same, if only its answer was lost.
  await enqueueControl(engine, conversationId, { type: "delete", target: id });
}

export async function setPinned(
  engine: Engine,
  given: LocalMessage,
  pinned: boolean,
  asModerator = false,
): Promise<void> {
  const message = await whenLive(engine, given);
  // A moderator needs no right to post here, and the message may be somebody else's: unlike an
  // edit, a pin doesn't ask for `outgoing`.
  if (!message || !(asModerator || mayPost(engine, message))) return;
  const changed = await changeMessage(engine, message.id, (current) => withPinned(current, pinned));
  if (!changed) return;
  await enqueueControl(engine, message.conversationId, { type: "pin", target: message.id, pinned });
}

/**
 * Reads the state at the moment of the call, so callers ask after their waiting, not before. No
 * posting status means no.
 */
function mayPost({ state }: Engine, { conversationId }: LocalMessage): boolean {
  return postingStatusIn(state.get(), conversationId)?.post ?? false;
}
