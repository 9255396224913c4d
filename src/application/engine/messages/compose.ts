/** Writing a message: it shows at once, and goes out through the outbox. */
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import type { AttachmentRef } from "../../../../contract/messages/attachment-ref";
import {
  type Mentions,
  type SentPayload,
  serializeMessagePayload,
} from "../../../../contract/messages/message-payload";
import { withoutPiles } from "../../../../contract/reading/outside-json";
import { ApiError } from "../../api/api";
import { type LocalMessage, untouched } from "../../messages/local-message";
import { isRichOnly, parseMentions } from "../../messages/mentions";
import { type PostingStatus, postingStatus } from "../../messages/posting-rules";
import { contactForPayload, forwardOriginForPayload } from "../../messages/rich/people-places";
import type { RichContent } from "../../messages/rich-content";
import { errorMessageOr } from "../../readable-error";
import type { AppState } from "../../state/app-state";
import { membersOf } from "../conversation-members";
import { type Engine, engineMemory } from "../engine";
import { bumpSummary } from "../reading/conversation-summaries";
import { SerialChains } from "../serial-chains";
import { awaitReplyTarget } from "./live-message";
import { markFailed, storeAndShow } from "./message-status";
import { queueRecord } from "./outbox";

/**
 * Only `roleMentions` and `presetId` shape the sending alone. The other fields are kept on the
 * stored message, so `retryMessage` can read them back from there.
 */
export interface TextOptions {
  replyTo?: string;
  threadRoot?: string;
  attachments?: AttachmentRef[];
  rich?: RichContent;
  forwarded?: boolean;
  /** Role ids. */
  roleMentions?: string[];
  /** The id that the message gets, for one that has a place already. */
  presetId?: string;
}

/** Null for a conversation that isn't known, where nothing may be done. */
export function postingStatusIn(state: AppState, conversationId: string): PostingStatus | null {
  const conversation = state.conversations[conversationId];
  if (!conversation) return null;
  // An org that isn't in the state gives undefined here, and `postingStatus` still decides. Only
  // an unknown conversation ends in null.
  const org = state.orgs.find(({ id }) => id === conversation.orgId);
  return postingStatus(conversation, org, Date.now());
}

/** Some messages wait for people's names, or for what they answer. The next ones mustn't overtake them. */
const chains = engineMemory(() => new SerialChains());

/** Answers the message's id. Fails when the user may not post there. */
export function sendText(
  engine: Engine,
  conversationId: string,
  text: string,
  options: TextOptions = {},
): Promise<string> {
  // The whole of `writeMessage` runs inside the chain, so the right to post is checked when the
  // message's turn comes, not when the user sends it. Chains are kept by conversation: a slow wait
  // in one doesn't hold up another.
  return chains(engine).run(conversationId, () => writeMessage(engine, conversationId, text, options));
}

/**
 * Everything that can refuse the message comes before `storeAndShow`. A refused new message
 * therefore leaves no trace in the store or the outbox, and the caller gets the error.
 */
async function writeMessage(
  engine: Engine,
  conversationId: string,
  text: string,
  options: TextOptions,
): Promise<string> {
  const { replyTo, threadRoot, attachments = [], rich, forwarded = false } = options;
  const conversation = checkPosting(engine.state.get(), conversationId);
  // Returns at once unless the conversation still shows its preview and the target isn't stored.
  // Then it waits for the first page, and throws if that doesn't come in time or the target is
  // still missing.
  if (replyTo) await awaitReplyTarget(engine, conversationId, replyTo);
  const trimmed = withoutPiles(text.trim());
  const mentions = await mentionsOf(engine, conversation, trimmed, options);
  // Outside a channel, role ids are dropped without an error, and the payload then carries null
  // for them.
  const roleMentions = conversation.type === "CHANNEL" ? options.roleMentions : [];
  const id = options.presetId ?? crypto.randomUUID();
  const now = Date.now();
  // Has to be read before `storeAndShow` writes under the same id. A message with a preset id
  // keeps its earlier `sentAt` and `sortTs` this way, and so its place.
  const before = await engine.store.message(id);
  // With the clock at 1000 and the newest message at 5000, a new one sorts at 5001; with the
  // newest at 900 it sorts at 1000. In an empty conversation the clock decides.
  const newest = await engine.store.newestMessage(conversationId, () => true);
  const message: LocalMessage = {
    id,
    conversationId,
    senderUserId: engine.device.userId,
    senderDeviceId: engine.device.deviceId,
    outgoing: true,
    kind: "text",
    text: trimmed,
    replyToId: replyTo ?? null,
    threadRootId: threadRoot ?? null,
    mentions: mentions.ids,
    mentionAll: mentions.all,
    attachments,
    sentAt: before?.sentAt ?? now,
    serverTs: null,
    // Behind what is there, also when this machine's clock is slow.
    sortTs: before?.sortTs ?? Math.max(now, (newest?.sortTs ?? 0) + 1),
    status: "SENDING",
    ...untouched(),
    rich: rich ?? null,
    forwarded,
  };
  // The message must be in the store before its record is queued: `markSent` and `markFailed` look
  // it up by id and change nothing when it isn't there.
  await storeAndShow(engine, message);
  await bumpSummary(engine, message);
  // The payload is serialized now, so later changes to the stored message don't reach this record.
  // `visible` sets it apart from controls, which `unsentChanges` picks out by its absence.
  await queueRecord(engine, {
    messageId: id,
    conversationId,
    cls: "message",
    payloadJson: serializeMessagePayload(payloadOfMessage(message, roleMentions)),
    createdAt: now,
    attempts: 0,
    nextAttemptAt: 0,
    lastError: null,
    visible: true,
    held: false,
  });
  engine.signals.track("message.sent", { surface: threadRoot ? "thread" : "channel" });
  return id;
}

/**
 * Throws the same kind of error as the API layer, without asking the service. An unknown
 * conversation is refused like one where the user can't post.
 */
function checkPosting(state: AppState, conversationId: string): Conversation {
  const conversation = state.conversations[conversationId];
  if (!conversation?.canPost) {
    const text = conversation?.archived ? "This channel is archived" : "You can't post in this conversation";
    throw new ApiError(403, "forbidden", text);
  }
  // Comes second, so that nobody is asked to agree to rules where they couldn't post anyway.
  if (postingStatusIn(state, conversationId)?.mustAgree) {
    const text = "Agree to this community's rules before you post or react";
    const details = { orgId: conversation.orgId };
    throw new ApiError(403, "rules_not_agreed", text, { details });
  }
  return conversation;
}

async function mentionsOf(
  engine: Engine,
  conversation: Conversation,
  text: string,
  { rich, forwarded }: TextOptions,
): Promise<Mentions> {
  // These cases are settled before the members are loaded, so a text without an "@" never waits
  // for names.
  if (conversation.type === "DM" || forwarded || isRichOnly(rich) || !text.includes("@")) {
    return { ids: [], all: false };
  }
  // Without its members' names a text still goes out; it only calls nobody.
  const members = await membersOf(engine, conversation.id).catch(() => []);
  return parseMentions(text, members, conversation.canMentionAll, engine.device.userId);
}

/**
 * Empty lists and false flags become null: a message that mentions nobody has null for both
 * `mentions` and `mentionAll`. An origin goes along only when the message is marked as forwarded.
 */
export function payloadOfMessage(message: LocalMessage, roleMentions: readonly string[] = []): SentPayload {
  // These four are taken out because they need converting or an emptiness check; the fields left
  // in `rich` go out as they are. Without rich content all of them are undefined.
  const { contact, origin, tags, customEmoji, ...rich } = message.rich ?? {};
  const { location, animoji, link, poll, sticker, gif, title, customSticker } = rich;
  return {
    type: "text",
    text: message.text,
    replyTo: message.replyToId,
    threadRoot: message.threadRootId,
    mentions: someOf(message.mentions),
    mentionAll: message.mentionAll || null,
    roleMentions: someOf(roleMentions),
    attachments: someOf(message.attachments),
    contact: contact && contactForPayload(contact),
    location,
    animoji,
    link,
    poll,
    sticker,
    gif,
    title,
    tags: someOf(tags),
    customEmoji: someOf(customEmoji),
    customSticker,
    forwarded: message.forwarded || null,
    origin: message.forwarded && origin ? forwardOriginForPayload(origin) : null,
  };
}

/**
 * Copies the list, so the payload shares no array with the stored message. The default covers
 * undefined only; null would throw at `length`.
 */
function someOf<Item>(items: readonly Item[] = []): Item[] | null {
  return items.length > 0 ? [...items] : null;
}

/** Sends a failed message again, in its place. All checks run again, and what stands in the way is said beside it. */
export async function retryMessage(engine: Engine, messageId: string): Promise<void> {
  const message = await engine.store.message(messageId);
  // Once a first retry has stored the message as SENDING, a further call ends here.
  if (message?.status !== "FAILED") return;
  const { conversationId, text, replyToId, threadRootId, attachments, rich, forwarded } = message;
  try {
    // Goes through the same chain as new messages. Mentions aren't handed over: they are parsed
    // again from the text, against the members as they are now.
    await sendText(engine, conversationId, text, {
      replyTo: replyToId ?? undefined,
      threadRoot: threadRootId ?? undefined,
      attachments,
      rich: rich ?? undefined,
      forwarded,
      presetId: messageId,
    });
  } catch (error) {
    // After an early refusal the message is still FAILED and only its error text changes; after a
    // later failure this takes it back from SENDING. The error isn't passed on, so callers learn
    // of it from the message.
    await markFailed(engine, messageId, errorMessageOr(error, "Couldn't send this message"));
  }
}
