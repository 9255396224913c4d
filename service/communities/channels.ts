/** The channels of a community: finding and joining them, making, changing and deleting them. */
import { isDeepStrictEqual } from "node:util";
import * as v from "valibot";
import { CHANNEL_LIMITS } from "../../contract/communities/channel-limits";
import { memberSubject } from "../../contract/communities/rule-subjects";
import { signedInUser } from "../accounts/sessions";
import { reopenTicket, ticketTables } from "../bot-records/tickets";
import { announceConversation, announceTo } from "../conversations/announce";
import { ConversationView, describeFor, listsOf } from "../conversations/describe";
import { removeConversation } from "../conversations/ending";
import { letIn, openConversation } from "../conversations/membership";
import { conversationTables } from "../conversations/tables";
import { ApiFailure } from "../failure";
import { withKeptIds } from "../kept-ids";
import { baseRev, checkBase } from "../list-revisions";
import { answerList } from "../long-answer";
import { visibleName } from "../names";
import { sightsOf } from "../people/sight";
import { idOfRequest, requestId } from "../request-ids";
import { type Access, memberIdsOf, membershipOf, membersIn, visibleConversation } from "../rights/access";
import { log } from "../rights/activity-log";
import { isOpenToNewcomers } from "../rights/open-channels";
import { announceOrg, channelsIn } from "../rights/org-members";
import type { ChannelSettings, ConversationRecord, OrgRecord, Overwrite } from "../rights/records";
import { leads, rightsWithin } from "../rights/rights";
import { demand, type Standing, standingIn } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { channelSettings } from "./blueprint";
import { syncChannels } from "./letting-in";
import { keepPeople, staysWhenPrivate } from "./membership";

export const MOST_CHANNELS = 500;

const VISIBILITY = "You can't change who sees this channel.";

const SLOW_MODES = [0, 5, 10, 30, 60, 300, 900, 3600, 21_600];

const text = (longest: number) => v.pipe(v.string(), v.trim(), v.maxLength(longest));
const forumTag = v.object({
  id: v.optional(v.string()),
  name: v.pipe(visibleName, v.maxLength(CHANNEL_LIMITS.tag)),
});

const settings = {
  kind: v.picklist(["PUBLIC", "PRIVATE", "ANNOUNCEMENT"]),
  format: v.picklist(["text", "forum"]),
  slowmodeSec: v.picklist(SLOW_MODES),
  forumTags: v.pipe(v.array(forumTag), v.maxLength(CHANNEL_LIMITS.tags)),
  guidelines: v.nullable(text(CHANNEL_LIMITS.guidelines)),
  stage: v.boolean(),
  textOnly: v.boolean(),
  noGifs: v.boolean(),
  readOnly: v.boolean(),
  posterRoleIds: v.pipe(v.array(v.string()), v.maxLength(50)),
};
const general = {
  name: v.pipe(visibleName, v.maxLength(CHANNEL_LIMITS.name)),
  topic: v.nullable(text(CHANNEL_LIMITS.topic)),
};

const newChannelBody = v.object({
  ...v.partial(v.object({ ...settings, topic: general.topic })).entries,
  name: general.name,
  scope: v.optional(v.literal("ORG")),
  scopeId: v.nullish(v.null()),
  kind: settings.kind,
  voice: v.optional(v.boolean(), false),
  autoJoin: v.optional(v.boolean(), false),
  categoryId: v.nullish(v.string(), null),
  requestId: v.optional(requestId),
});
type NewChannel = v.InferOutput<typeof newChannelBody>;

export const channelChanges = v.partial(
  v.object({
    ...general,
    ...settings,
    archived: v.boolean(),
    /** Lets everybody in whom its rules, or those of its category, keep out. */
    closed: v.literal(false),
    baseRev,
  }),
);
type ChannelChanges = v.InferOutput<typeof channelChanges>;

export function channelRoutes(service: Service): Routes {
  return {
    "GET /v1/orgs/:org/channels": (call) =>
      answerList(service, call, "channels", function* (userId) {
        const { org } = standingIn(service, call.param("org"), userId);
        const withArchived = call.url.searchParams.get("includeArchived") === "true";
        const view = new ConversationView(service, userId, sightsOf(service, userId));
        const { categories } = orgTables(service);
        const listed = channelsIn(service, org.id)
          .filter(({ archived }) => withArchived || !archived)
          .map(({ id, name, channel }) => {
            const categoryPosition = categories.get(channel?.categoryId ?? "")?.position;
            return { id, name, position: channel?.position, categoryPosition };
          });
        for (const { id } of listed.sort(inOrder)) {
          const channel = conversationTables(service).conversations.get(id);
          const member = membershipOf(service, id, userId);
          yield channel && view.shows(channel, member) ? view.describe(channel, member) : null;
        }
      }),

    "POST /v1/orgs/:org/channels": async (call) => {
      const body = await call.json(newChannelBody);
      const { user } = signedInUser(service, call);
      const standing = standingIn(service, call.param("org"), user.id);
      const { requestId, ...wanted } = body;
      // The same request makes the same channel: its first answer may have been lost.
      const id = idOfRequest("chn", user.id, requestId, standing.org.id);
      const isMade = conversationTables(service).conversations.get(id) !== undefined;
      // Whoever made it may have been shut out since.
      const channel = isMade
        ? visibleConversation(service, id, user.id).conversation
        : createChannel(service, standing, id, wanted);
      return { channel: describeFor(service, channel, user.id) };
    },

    "POST /v1/conversations/:id/join": (call) => {
      const { user } = signedInUser(service, call);
      const { conversation, member } = visibleConversation(service, call.param("id"), user.id);
      if (!member) {
        if (conversation.archived) throw new ApiFailure(403, "forbidden", "This channel is archived");
        letIn(service, conversation, user.id, { wayIn: "joined" });
        announceConversation(service, conversation.id);
      }
      return { conversation: describeFor(service, conversation, user.id) };
    },

    /** Who would still be in a channel if it became private. */
    "GET /v1/conversations/:id/staying": (call) =>
      answerList(service, call, "members", function* (userId) {
        const { conversation, standings } = visibleConversation(service, call.param("id"), userId);
        demand(standings.at(conversation), "channels.visibility", VISIBILITY);
        const view = new ConversationView(service, userId, sightsOf(service, userId));
        for (const member of membersIn(service, conversation.id)) {
          const stays = member.userId === userId || staysWhenPrivate(service, conversation, member);
          yield stays ? view.person(member) : null;
        }
      }),
  };
}

interface Ordered {
  name: string | null;
  position?: number;
  categoryPosition?: number;
}

/** Channels without a category stand first. */
function inOrder(one: Ordered, other: Ordered): number {
  return (
    (one.categoryPosition ?? -1) - (other.categoryPosition ?? -1) ||
    (one.position ?? 0) - (other.position ?? 0) ||
    (one.name ?? "").localeCompare(other.name ?? "")
  );
}

export function createChannel(
  service: Service,
  standing: Standing,
  id: string,
  { name, topic = null, scope, scopeId, forumTags = [], ...given }: Omit<NewChannel, "requestId">,
): ConversationRecord {
  const { org, userId } = standing;
  checkCategory(service, standing, given.categoryId);
  const siblings = channelsIn(service, org.id);
  // Closed tickets stay, and would fill up any community in time.
  const tickets = ticketTables(service).ticketsIn.count({ orgId: org.id });
  if (siblings.length - tickets >= MOST_CHANNELS) {
    throw new ApiFailure(403, "limit_reached", `A community has up to ${MOST_CHANNELS} channels.`);
  }
  const places = siblings.flatMap(({ channel }) =>
    channel?.categoryId === given.categoryId ? [channel.position + 1] : [],
  );
  // Whoever may make channels looks after their own ones: also those for roles that they don't have themselves.
  const allow: Overwrite["allow"] = ["channels.view", "channels.manage", "channels.visibility"];
  const channel = channelSettings({
    ...given,
    overwrites: leads(standing) ? [] : [{ subject: memberSubject(userId), allow, deny: [] }],
    forumTags: withKeptIds(forumTags, [], "tag"),
    posterRoleIds: rolesIn(service, org, given.posterRoleIds),
    // Everybody it is for is in an announcement channel.
    autoJoin: given.kind === "ANNOUNCEMENT" || (given.kind === "PUBLIC" && given.autoJoin),
    position: Math.max(0, ...places),
  });
  checkVoice(channel);
  const opened = service.store.together(() => {
    const conversation = { id, type: "CHANNEL", name, topic, orgId: org.id, channel } as const;
    // Whoever makes a private channel is the first in it.
    const made = openConversation(service, conversation, [{ userId, role: "ADMIN", wayIn: "added" }]);
    syncChannels(service, org, undefined, [made]);
    log(service, org.id, userId, { action: "channel.create", target: made.id, detail: name });
    return made;
  });
  announceOrg(service, org.id);
  return opened;
}

function checkVoice({ voice, kind, format }: ChannelSettings): void {
  if (!voice || (kind !== "ANNOUNCEMENT" && format === "text")) return;
  throw new ApiFailure(400, "invalid_request", "A voice channel can't be a forum or for announcements.");
}

/** The right to make channels can differ from one category to the next. */
function checkCategory(service: Service, standing: Standing, categoryId: string | null): void {
  const category = categoryId === null ? null : orgTables(service).categories.get(categoryId);
  if (category === undefined || (category && category.orgId !== standing.org.id)) {
    throw new ApiFailure(404, "not_found", "That category isn't there any more.");
  }
  const rights = rightsWithin(standing.rights, standing, category?.overwrites ?? []);
  demand(rights, "channels.create", "You can't create channels here.");
}

function rolesIn(service: Service, { id }: OrgRecord, roleIds: readonly string[] = []): string[] {
  const { roles } = orgTables(service);
  return [...new Set(roleIds)].filter((roleId) => roles.get(roleId)?.orgId === id);
}

export function changeChannel(
  service: Service,
  { conversation, standings }: Omit<Access, "member">,
  userId: string,
  { name, topic, archived, closed, baseRev, ...given }: ChannelChanges,
): ConversationRecord {
  const { channel, orgId } = conversation;
  const org = orgId === null ? null : standings.in(orgId)?.org;
  if (!org || !channel) throw new ApiFailure(404, "not_found", "That channel isn't available to you.");
  const rights = standings.at(conversation);
  demand(rights, "channels.manage", "You can't change this channel.");
  if ((given.kind && given.kind !== channel.kind) || closed === false) {
    demand(rights, "channels.visibility", VISIBILITY);
  }
  const { forumTags, posterRoleIds, ...plain } = given;
  if (forumTags || posterRoleIds) checkBase(baseRev, listsOf(channel));
  const changed: ChannelSettings = {
    ...channel,
    ...plain,
    ...(forumTags && { forumTags: tagsFrom(forumTags, channel.forumTags) }),
    ...(posterRoleIds && { posterRoleIds: rolesIn(service, org, posterRoleIds) }),
    autoJoin: given.kind && given.kind !== channel.kind ? given.kind !== "PRIVATE" : channel.autoJoin,
  };
  checkVoice(changed);
  const settled = closed === false ? openedToAll(service, org, changed) : changed;
  const details = { ...(name !== undefined && { name }), ...(topic !== undefined && { topic }) };
  const updated = service.store.together(() => {
    const record = conversationTables(service).conversations.update(conversation.id, {
      ...details,
      ...(archived !== undefined && { archived }),
      channel: settled,
      updatedAt: service.now(),
    });
    if (changed.kind === "PRIVATE" && channel.kind !== "PRIVATE") keepPeople(service, record, userId);
    if (given.kind || closed === false) syncChannels(service, org, undefined, [record]);
    if (conversation.archived && !record.archived) reopenTicket(service, record.id);
    const action = actionOf(conversation, record);
    log(service, org.id, userId, { action, target: conversation.id, detail: record.name });
    return record;
  });
  announceOrg(service, org.id);
  announceConversation(service, conversation.id);
  return updated;
}

type ForumTags = ChannelSettings["forumTags"];

/** Posts keep the tag that was taken out and put in again under its name. */
function tagsFrom(given: NonNullable<ChannelChanges["forumTags"]>, before: ForumTags): ForumTags {
  const nameOf = ({ name }: { name: string }) => name.toLowerCase();
  const out = before.filter(({ id }) => !given.some((tag) => tag.id === id));
  const named = given.map((tag) => ({
    ...tag,
    id: tag.id ?? out.find((former) => nameOf(former) === nameOf(tag))?.id,
  }));
  return withKeptIds(named, before, "tag");
}

/** What its own rules take from everybody ends, and what its category takes is given back here. */
function openedToAll(service: Service, org: OrgRecord, channel: ChannelSettings): ChannelSettings {
  const view = "channels.view";
  const subject = "everyone";
  const { allow, deny } = channel.overwrites.find((rule) => rule.subject === subject) ?? {
    allow: [],
    deny: [],
  };
  const others = channel.overwrites.filter((rule) => rule.subject !== subject);
  const left = { subject, allow, deny: deny.filter((key) => key !== view) };
  const isEmpty = left.allow.length + left.deny.length === 0;
  const without = { ...channel, overwrites: isEmpty ? others : [...others, left] };
  if (isOpenToNewcomers(orgTables(service), org, without)) return without;
  return { ...channel, overwrites: [...others, { ...left, allow: [...new Set([...allow, view] as const)] }] };
}

function actionOf(before: ConversationRecord, after: ConversationRecord): string {
  if (before.archived !== after.archived) return after.archived ? "channel.archive" : "channel.restore";
  const access = ({ channel }: ConversationRecord) => [channel?.kind, channel?.overwrites];
  return isDeepStrictEqual(access(before), access(after)) ? "channel.update" : "channel.access";
}

export function deleteChannel(
  service: Service,
  { conversation, standings }: Omit<Access, "member">,
  userId: string,
  confirmName: string,
): void {
  const { id, orgId, name } = conversation;
  demand(standings.at(conversation), "channels.manage", "You can't delete this channel.");
  const typed = confirmName.trim().replace(/^#/, "").trim();
  if (orgId === null || !name || typed !== name.trim()) {
    throw new ApiFailure(400, "wrong_name", "That isn't the channel's name.");
  }
  const userIds = memberIdsOf(service, id);
  const { orgs } = orgTables(service);
  service.store.together(() => {
    removeConversation(service, id);
    if (orgs.get(orgId)?.startChannelId === id) orgs.update(orgId, { startChannelId: null });
    log(service, orgId, userId, { action: "channel.delete", detail: name });
  });
  announceTo(service, id, userIds);
  announceOrg(service, orgId);
}
