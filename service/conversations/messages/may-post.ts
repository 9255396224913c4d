/** Whether somebody may send what they send, in the place where they send it. */
import type { MessagePayload, PollDefinition } from "../../../contract/messages/message-payload";
import { isVisibleText } from "../../../contract/text/visible-text";
import { ApiFailure } from "../../failure";
import { isLeftAlone } from "../../people/gone";
import { requestFor } from "../../people/messaging-privacy";
import { checkMayReachAlone } from "../../people/one-to-one";
import type { Access } from "../../rights/access";
import { mayPostIn } from "../../rights/channel-rules";
import { checkHolds, checkTakesPart } from "../../rights/holds";
import { brokenRule, nextPostAt, refusal } from "../../rights/posting-rules";
import type { ChannelSettings } from "../../rights/records";
import { orgTables } from "../../rights/tables";
import type { Service } from "../../service";
import { lastPostAt, mayWrite } from "../describe";
import type { MessageRecord } from "../records";
import { conversationTables } from "../tables";
import { checkChange } from "./changes";
import { shelfOfThread } from "./keep-message";
import { messageGone } from "./message-gone";
import { listSeen, seenMessage, type Viewer, viewerOf } from "./seen-messages";

/**
 * Coming back without an error means that the message may be sent. Slow mode is asked last, so a
 * post that is refused anyway gets that reason, and not a wait after which it would fail again.
 */
export function checkMessage(service: Service, access: Access, payload: MessagePayload): void {
  checkHolds(service, access);
  if (payload.poll) checkPoll(payload.poll);
  checkPlace(service, access, payload);
  checkSlowMode(service, access);
}

/**
 * The question and the answers are tested as one list, so a single answer without visible text
 * refuses the whole poll.
 */
function checkPoll({ question, options }: PollDefinition): void {
  if ([question, ...options.map(({ text }) => text)].every(isVisibleText)) return;
  const message = "A poll needs a question and answers that people can see.";
  throw new ApiFailure(400, "invalid_payload", message);
}

/** What holds for answers of programs as well: these are no newcomers, and don't write more than they are asked to. */
export function checkPlace(service: Service, access: Access, payload: MessagePayload): void {
  // Rights come first, so somebody who may not post here learns nothing about the thread they
  // named.
  checkMayPost(service, access);
  const { channel } = access.conversation;
  if (channel?.voice) throw new ApiFailure(403, "voice_channel", "Nobody reads messages in a voice channel.");
  if (payload.threadRoot !== undefined) checkThread(service, viewerOf(service, access), payload.threadRoot);
  if (channel) checkRules(service, access, channel, payload);
}

/**
 * Asks when this member may post next, from their last post and their rights in the channel. Null
 * means at once. If the next time is 2,500 ms away, the failure carries that moment as
 * `nextPostAt` and a wait of 2.5, since the wait is in seconds while the times are in
 * milliseconds.
 */
export function checkSlowMode(service: Service, { conversation, member, standings }: Access): void {
  const { channel } = conversation;
  if (!channel || channel.slowmodeSec === 0) return;
  const next = nextPostAt(channel, standings.at(conversation), lastPostAt(service, member), service.now());
  if (next === null) return;
  const message = "Slow mode is on. Wait a little before you post again.";
  const wait = (next - service.now()) / 1000;
  throw new ApiFailure(429, "slowmode", message, { nextPostAt: next }, wait);
}

/**
 * An archived channel refuses everybody before rights are looked at. In a channel the rights
 * decide. Elsewhere the state of the request has to allow writing, and the member must not have
 * been left alone there.
 */
function checkMayPost(service: Service, { conversation, member, standings }: Access): void {
  const { archived, channel, request } = conversation;
  if (archived) throw new ApiFailure(403, "forbidden", "This channel is archived");
  const mayPost = channel
    ? mayPostIn(service, conversation, standings.at(conversation))
    : mayWrite(request, member.userId) && !isLeftAlone(service, conversation.id, member.userId);
  if (!mayPost) throw new ApiFailure(403, "forbidden", "You can't post in this conversation");
  checkMayReachAlone(service, conversation, member.userId);
}

/** Whoever reads a thread may go on with it, also where the message that began it is deleted or closed to them. */
function checkThread(service: Service, viewer: Viewer, rootId: string): void {
  // A visible message can carry a thread only if it isn't a reply itself, so threads don't nest.
  // When the message can't be seen, one visible reply is enough instead. Otherwise the answer is
  // the same as for a message that never was.
  const root = seenMessage(service, viewer, rootId);
  const isThread = root ? root.payload.threadRoot === undefined : readsReplies(service, viewer, rootId);
  if (!isThread) throw messageGone();
}

/**
 * One reply is enough to prove it, so the limit is 1 however long the thread is.
 */
function readsReplies(service: Service, viewer: Viewer, rootId: string): boolean {
  const { onShelf } = conversationTables(service);
  const shelf = shelfOfThread(viewer.conversationId, rootId);
  return (
    listSeen(viewer, { limit: 1 }, (onlyFor, range) => onShelf.list({ shelf, onlyFor }, range)).length > 0
  );
}

function checkRules(
  service: Service,
  { conversation, standings }: Access,
  channel: ChannelSettings,
  payload: MessagePayload,
): void {
  // Conversations outside an organization, and people without a standing in it, have no posting
  // rules to break here.
  const standing = conversation.orgId === null ? null : standings.in(conversation.orgId);
  if (!standing) return;
  const { roles } = orgTables(service);
  const { threadRoot } = payload;
  // An id without a role gives undefined here, and the list below drops it together with roles
  // that are archived, not mentionable or of another organization. The rules then get only the ids
  // that may be called, and can compare them with those in the payload.
  const mentioned = (payload.roleMentions ?? []).map((id) => roles.get(id));
  const broken = brokenRule(payload, {
    orgId: standing.org.id,
    channel,
    rights: standings.at(conversation),
    roleIds: standing.roles.map(({ id }) => id),
    mentionableRoleIds: mentioned.flatMap((role) =>
      role?.mentionable && !role.archived && role.orgId === standing.org.id ? [role.id] : [],
    ),
    isThread: threadRoot !== undefined && conversationTables(service).threads.get(threadRoot) !== undefined,
  });
  if (broken) throw refusal(broken);
}

/** Gives the message that a control changes. */
export function checkControl(
  service: Service,
  access: Access,
  payload: MessagePayload,
): MessageRecord | undefined {
  // Undefined comes back for a read mark and for a control without a target. Read marks leave
  // before the archive and the request are looked at, so they also work in an archived channel.
  const { conversation, member, standings } = access;
  // How far somebody has read is theirs to say in every place.
  if (payload.type === "read") return undefined;
  if (conversation.archived) throw new ApiFailure(403, "forbidden", "This channel is archived");
  // While a request is open, a reaction, a pin or a vote stops here. Edits and deletes go on to
  // the checks below. This stands before the question of a target, so it also holds for controls
  // that have none.
  if (
    requestFor(service, conversation, member.userId) &&
    payload.type !== "edit" &&
    payload.type !== "delete"
  ) {
    throw new ApiFailure(403, "forbidden", "That has to wait until the request is accepted.");
  }
  if (payload.target === undefined) return undefined;
  // Taking back what one has said stays possible.
  if (payload.type !== "delete") checkTakesPart(service, access);
  const viewer = viewerOf(service, access);
  // Moderators also delete what is said by people whom they have blocked.
  const mayBeAnybodys = payload.type === "delete" ? { ...viewer, blocked: new Set<string>() } : viewer;
  // The search goes through what this viewer can see, so a control can't reach a message that is
  // hidden from them. Only for a delete is the list of blocked people emptied, in a copy: `viewer`
  // itself stays as it was.
  const target = seenMessage(service, mayBeAnybodys, payload.target);
  const rights = conversation.channel && standings.at(conversation);
  checkChange(service, payload, target, member.userId, rights);
  if (payload.type === "edit") checkMayReachAlone(service, conversation, member.userId);
  // An edit brings new text into the channel, so it passes the same rights and rules as a new
  // post. Without this, words that the rules refuse could be put in afterwards. Slow mode isn't
  // asked, as nothing new is posted.
  if (payload.type === "edit" && conversation.channel) {
    checkHolds(service, access);
    checkMayPost(service, access);
    checkRules(service, access, conversation.channel, payload);
  }
  return target;
}

/**
 * In a channel this is a right of its own. Elsewhere it depends on the type alone: everybody in a
 * group may, and nobody in a direct conversation.
 */
export function mayMentionAll({ conversation, standings }: Access): boolean {
  if (conversation.channel) return standings.at(conversation).has("messages.mention_all");
  return conversation.type === "GROUP";
}
