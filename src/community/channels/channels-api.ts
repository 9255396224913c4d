/** Making, changing, ordering and deleting the channels and categories of a community. */
import * as v from "valibot";
import {
  type ChannelOptions,
  Conversation,
  ConversationAnswer,
  type ForumTag,
} from "../../../contract/conversations/conversation-records";
import { integer, record } from "../../../contract/reading/record";
import { ApiError } from "../../application/api/api";
import { requestToJoin } from "../../application/api/conversation-api";
import { path } from "../../application/api/path";
import { refreshCommunities } from "../../application/engine/connection/places";
import { changeConversation, forgetConversation } from "../../application/engine/conversations";
import type { Engine } from "../../application/engine/engine";
import { navigateTo, parseRoute } from "../../application/navigation/routes";
import { pluralize } from "../../i18n/pluralize";
import { channelLists } from "./channel-lists";

const ChannelAnswer = record({ channel: Conversation });
const LayoutAnswer = record({
  /** People who lost a channel that moved, because fewer may see its new category. */
  removed: v.optional(integer, 0),
  /** Channels that stay closed as their old category was. */
  closed: v.optional(integer, 0),
});

export interface PostingOptions extends Omit<ChannelOptions, "speakerIds"> {
  slowmodeSec: number;
}

export const DEFAULT_CHANNEL_OPTIONS: PostingOptions = {
  textOnly: false,
  noGifs: false,
  readOnly: false,
  posterRoleIds: [],
  stage: false,
  slowmodeSec: 0,
};

/** Whoever changed something sees it in every list at once. */
async function showChange(engine: Engine, orgId: string): Promise<void> {
  await refreshCommunities(engine);
  await channelLists(engine)
    .fetch(orgId)
    .catch(() => {});
}

export interface NewChannel {
  name: string;
  topic: string;
  kind: "PUBLIC" | "PRIVATE" | "ANNOUNCEMENT";
  voice: boolean;
  format?: "text" | "forum";
  categoryId?: string | null;
  /** Whose channel it is: the whole community's unless it says otherwise. */
  scope?: "ORG" | "BRANCH" | "TEAM";
  scopeId?: string | null;
  options?: Partial<PostingOptions>;
}

/** `requestId` stays the same while one channel is being tried for. */
export async function createCommunityChannel(
  engine: Engine,
  orgId: string,
  form: NewChannel,
  requestId: string,
): Promise<Conversation> {
  const { name, topic, kind, voice, format, categoryId, scope = "ORG", scopeId, options } = form;
  const body = {
    name: name.trim(),
    topic: topic.trim() || null,
    scope,
    scopeId,
    kind,
    ...(voice && { voice }),
    format,
    categoryId,
    ...(kind === "PUBLIC" && { autoJoin: true }),
    ...options,
    requestId,
  };
  const place = path`/v1/orgs/${orgId}/channels`;
  return changeConversation(engine, async () => {
    const { channel } = await engine.api.json("POST", place, ChannelAnswer, { body });
    void refreshCommunities(engine);
    return channel;
  });
}

export interface ChannelChanges extends Partial<PostingOptions> {
  name?: string;
  topic?: string | null;
  kind?: NewChannel["kind"];
  /** Lets everybody in whom its rules keep out. */
  closed?: false;
  format?: NewChannel["format"];
  /** New tags come without an id. */
  forumTags?: readonly (Pick<ForumTag, "name"> & Partial<ForumTag>)[];
  guidelines?: string | null;
  archived?: boolean;
  /** Of the lists that it changes. */
  baseRev?: string;
}

export async function updateChannel(
  engine: Engine,
  channelId: string,
  changes: ChannelChanges,
): Promise<Conversation> {
  const place = path`/v1/conversations/${channelId}`;
  return changeConversation(engine, async () => {
    const { conversation } = await engine.api.json("PATCH", place, ConversationAnswer, { body: changes });
    if (conversation.orgId !== null) void refreshCommunities(engine);
    return conversation;
  });
}

export async function deleteChannel(
  engine: Engine,
  orgId: string,
  channelId: string,
  confirmName: string,
): Promise<void> {
  const place = path`/v1/conversations/${channelId}`;
  await engine.api.call("DELETE", place, { body: { confirmName } }).catch(acceptGone);
  // In one step, so that nobody is told that the channel they are in has gone.
  if (parseRoute(location.pathname).conversationId === channelId) navigateTo({ section: "home" }, true);
  forgetConversation(engine, channelId);
  await showChange(engine, orgId);
}

export async function joinCommunityChannel(engine: Engine, channelId: string): Promise<void> {
  await changeConversation(engine, () => requestToJoin(engine, channelId));
}

/** The answer to an earlier attempt was lost, or somebody else was faster. */
export function acceptGone(error: unknown): void {
  if (!(error instanceof ApiError) || error.status !== 404) throw error;
}

export interface ChannelPlace {
  id: string;
  categoryId: string | null;
  position: number;
}

/** Also tells who may see a channel that has moved, where that isn't plain to see. */
export async function saveCommunityLayout(
  engine: Engine,
  orgId: string,
  { categories = [], channels = [] }: { categories?: readonly string[]; channels?: readonly ChannelPlace[] },
  moved: string,
): Promise<void> {
  const body = { categories, channels, moved };
  const address = path`/v1/orgs/${orgId}/layout`;
  const { removed, closed } = await engine.api.json("PUT", address, LayoutAnswer, { body });
  await showChange(engine, orgId);
  if (removed > 0) {
    const people = pluralize(removed, "person", "people");
    engine.notice("info", `Moved. ${people} lost access with the new category's permissions.`);
  } else if (closed > 0) {
    engine.notice("info", "Moved. It stays closed to whom its old category kept out: see its permissions.");
  }
}

/** `requestId` stays the same while one category is being tried for. */
export async function createCategory(
  engine: Engine,
  orgId: string,
  name: string,
  requestId: string,
): Promise<void> {
  const body = { name: name.trim(), requestId };
  await engine.api.call("POST", path`/v1/orgs/${orgId}/categories`, { body });
  await showChange(engine, orgId);
}

export async function renameCategory(
  engine: Engine,
  orgId: string,
  categoryId: string,
  name: string,
): Promise<void> {
  await engine.api.call("PATCH", path`/v1/categories/${categoryId}`, { body: { name: name.trim() } });
  await showChange(engine, orgId);
}

/** Its channels stay, without a category. */
export async function deleteCategory(engine: Engine, orgId: string, categoryId: string): Promise<void> {
  await engine.api.call("DELETE", path`/v1/categories/${categoryId}`);
  await showChange(engine, orgId);
}
