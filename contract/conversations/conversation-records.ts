/** The places where people talk. */
import * as v from "valibot";
import { UserSummary } from "../people/people-records";
import {
  enumOrUnknown,
  integer,
  lenientAbsent,
  lenientOrNull,
  list,
  orNull,
  record,
  shownName,
  shownWords,
} from "../reading/record";

export const ActiveCallSummary = record({
  id: v.string(),
  video: v.boolean(),
  state: v.string(),
  startedAt: v.number(),
  participantIds: v.optional(list(v.string(), 12), []),
});
export type ActiveCallSummary = v.InferOutput<typeof ActiveCallSummary>;

export const ForumTag = record({ id: v.string(), name: shownName });
export type ForumTag = v.InferOutput<typeof ForumTag>;

export const ChannelOptions = record({
  textOnly: v.optional(v.boolean(), false),
  noGifs: v.optional(v.boolean(), false),
  /** Only speakers talk. */
  stage: v.optional(v.boolean(), false),
  readOnly: v.optional(v.boolean(), false),
  posterRoleIds: v.optional(list(v.string(), 50), []),
  speakerIds: v.optional(list(v.string(), 500)),
});
export type ChannelOptions = v.InferOutput<typeof ChannelOptions>;

/** Stands on a direct conversation until the person who was written to accepts it. */
export const MessageRequest = record({
  state: v.string(),
  /** The other person asked. */
  incoming: v.boolean(),
  sent: v.optional(integer),
  /** How many messages may be sent before acceptance. */
  limit: v.optional(integer, 3),
});
export type MessageRequest = v.InferOutput<typeof MessageRequest>;

export const Conversation = record({
  id: v.string(),
  type: v.picklist(["DM", "GROUP", "CHANNEL"]),
  orgId: orNull(v.string()),
  /** "ORG" for a channel of the whole community, "TEAM" for a team's, any other text for a branch's. */
  scope: orNull(v.string()),
  scopeId: orNull(v.string()),
  scopeName: orNull(shownName),
  /** "PUBLIC", "PRIVATE" or "ANNOUNCEMENT" on channels. */
  kind: orNull(v.string()),
  /** Not everybody in the community sees this channel: it is private, or its rules keep people out. */
  closed: v.optional(v.boolean(), false),
  name: orNull(shownName),
  topic: orNull(shownWords),
  archived: v.boolean(),
  /** A ticket that the user opened and somebody has closed: what was answered last may still be new to them. */
  closedTicket: v.optional(v.boolean(), false),
  createdAt: v.number(),
  updatedAt: v.number(),
  memberCount: integer,
  members: v.optional(v.array(UserSummary)),
  joined: v.boolean(),
  myRole: orNull(v.string()),
  canPost: v.boolean(),
  canManage: v.boolean(),
  canManageAccess: v.optional(v.boolean(), false),
  canMentionAll: v.optional(v.boolean(), false),
  activeCall: orNull(ActiveCallSummary),
  voice: v.optional(v.boolean(), false),
  categoryId: orNull(v.string()),
  categoryName: orNull(shownName),
  categoryPosition: orNull(integer),
  /** The order within the category. */
  position: v.optional(integer, 0),
  format: v.optional(enumOrUnknown(["text", "forum"]), "text"),
  forumTags: v.optional(list(ForumTag, 50), []),
  /** Of the tags, and of who may post. Sent back with new ones: the service refuses those that were made from earlier ones. */
  listsRev: lenientAbsent(v.string()),
  guidelines: orNull(shownWords),
  photoRev: orNull(v.number()),
  canAttach: v.optional(v.boolean()),
  timedOutUntil: orNull(v.number()),
  slowmodeSec: v.optional(integer, 0),
  slowmodeExempt: v.optional(v.boolean(), false),
  /** When the user may post again under slow mode. */
  nextPostAt: orNull(v.number()),
  canConnect: v.optional(v.boolean()),
  canSpeak: v.optional(v.boolean()),
  options: lenientOrNull(ChannelOptions),
  request: orNull(MessageRequest),
});
export type Conversation = v.InferOutput<typeof Conversation>;

/** What most requests about a conversation are answered with. */
export const ConversationAnswer = record({ conversation: Conversation });
