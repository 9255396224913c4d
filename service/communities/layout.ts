/** The categories of a community, and the order of everything in it. */
import { isDeepStrictEqual } from "node:util";
import * as v from "valibot";
import { CHANNEL_LIMITS } from "../../contract/communities/channel-limits";
import { signedInUser } from "../accounts/sessions";
import { conversationTables } from "../conversations/tables";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { visibleName } from "../names";
import { idOfRequest, requestId } from "../request-ids";
import { membershipOf } from "../rights/access";
import { log } from "../rights/activity-log";
import { rulesAfterMove } from "../rights/moved-rules";
import { announceOrg, channelsIn } from "../rights/org-members";
import type {
  CategoryRecord,
  ChannelSettings,
  ConversationRecord,
  OrgRecord,
  Overwrite,
} from "../rights/records";
import { type Rights, rightsWithin } from "../rights/rights";
import { demand, inheritedBy, type Standing, Standings, standingIn } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { describeCategories } from "./describe-org";
import { countOthers, syncChannels } from "./letting-in";

const MOST_CATEGORIES = 50;

const nameBody = v.object({ name: v.pipe(visibleName, v.maxLength(CHANNEL_LIMITS.name)) });
const newCategoryBody = v.object({
  ...nameBody.entries,
  requestId: v.optional(requestId),
});

const place = v.object({
  id: v.string(),
  categoryId: v.nullable(v.string()),
  position: v.pipe(v.number(), v.safeInteger(), v.minValue(0)),
});
const layoutBody = v.object({
  categories: v.optional(v.pipe(v.array(v.string()), v.maxLength(MOST_CATEGORIES)), []),
  channels: v.optional(v.pipe(v.array(place), v.maxLength(500)), []),
  /** Only this one changes its category: somebody else may have moved its neighbours, which come along for their order. */
  moved: v.optional(v.string()),
});
type Layout = v.InferOutput<typeof layoutBody>;

const MANAGE = "You can't change the order of channels here.";

export function createCategory(
  service: Service,
  { org, userId, rights }: Standing,
  id: string,
  name: string,
): CategoryRecord {
  demand(rights, "channels.create", "You can't create categories here.");
  const { categories } = orgTables(service);
  const known = categories.listBy("orgId", org.id);
  if (known.length >= MOST_CATEGORIES) {
    throw new ApiFailure(403, "limit_reached", `A community has up to ${MOST_CATEGORIES} categories.`);
  }
  const position = Math.max(0, ...known.map((category) => category.position + 1));
  const category = service.store.together(() => {
    log(service, org.id, userId, { action: "category.create", detail: name });
    return categories.put({ id, orgId: org.id, name, position, overwrites: [] });
  });
  announceOrg(service, org.id);
  return category;
}

export function layoutRoutes(service: Service): Routes {
  const { categories } = orgTables(service);
  const managed = (call: Call) => {
    const { user } = signedInUser(service, call);
    const access = managedCategory(service, call.param("category"), user.id);
    return { ...access, user };
  };
  return {
    "GET /v1/orgs/:org/categories": (call) => {
      const { user } = signedInUser(service, call);
      return { categories: describeCategories(service, standingIn(service, call.param("org"), user.id)) };
    },

    "POST /v1/orgs/:org/categories": async (call) => {
      const { name, requestId } = await call.json(newCategoryBody);
      const { user } = signedInUser(service, call);
      const standing = standingIn(service, call.param("org"), user.id);
      const id = idOfRequest("cat", user.id, requestId, standing.org.id);
      // The answer to the first attempt may have been lost.
      if (!categories.get(id)) createCategory(service, standing, id, name);
      const made = describeCategories(service, standing).find((category) => category.id === id);
      if (!made) throw new ApiFailure(404, "not_found", "That category isn't there any more.");
      return { category: { id, name: made.name, position: made.position } };
    },

    "PATCH /v1/categories/:category": async (call) => {
      const { name } = await call.json(nameBody);
      const { category, standing, user } = managed(call);
      service.store.together(() => {
        categories.update(category.id, { name });
        log(service, standing.org.id, user.id, { action: "category.update", detail: name });
      });
      announceOrg(service, standing.org.id);
      return { ok: true };
    },

    "DELETE /v1/categories/:category": (call) => {
      const { category, standing, rights, user } = managed(call);
      const { org } = standing;
      if (category.overwrites.length > 0) demandAccess(rights);
      service.store.together(() => {
        const inside = channelsIn(service, org.id).filter(
          ({ channel }) => channel?.categoryId === category.id,
        );
        for (const { id, channel } of inside) {
          if (channel) move(service, id, channel, { ...channel, categoryId: null });
        }
        categories.remove(category.id);
        syncChannels(service, org);
        log(service, org.id, user.id, { action: "category.delete", detail: category.name });
      });
      announceOrg(service, org.id);
      return { ok: true };
    },

    "PUT /v1/orgs/:org/layout": async (call) => {
      const layout = await call.json(layoutBody);
      const { user } = signedInUser(service, call);
      const standing = standingIn(service, call.param("org"), user.id);
      const moved = await arrange(service, standing, layout);
      return { ok: true, ...moved, categories: describeCategories(service, standing) };
    },
  };
}

function managedCategory(service: Service, categoryId: string, userId: string) {
  const category = orgTables(service).categories.get(categoryId);
  const standing = category && new Standings(service, userId).in(category.orgId);
  if (!standing) throw new ApiFailure(404, "not_found", "That category isn't there any more.");
  const rights = rightsWithin(standing.rights, standing, category.overwrites);
  demand(rights, "channels.manage", MANAGE);
  return { category, standing, rights };
}

/** Channels take on what their category permits, so whoever moves one between such rules decides who sees it. */
function demandAccess(rights: Rights): void {
  demand(rights, "channels.visibility", "You can't change who sees these channels.");
}

/** Answers whether the channel stays closed to people who would see it by its new category's rules. */
function move(service: Service, id: string, from: ChannelSettings, to: ChannelSettings): boolean {
  const { conversations, clocks } = conversationTables(service);
  const lastTs = clocks.get(id)?.lastTs;
  const { moved, overwrites } = from;
  const tables = orgTables(service);
  const [left, entered] = [inheritedBy(tables, from), inheritedBy(tables, to)];
  // Whoever takes a move back finds the channel as it was, unless something was said there for fewer people, or one of the
  // categories has other rules by now.
  const isBack =
    moved?.from === to.categoryId &&
    moved.lastTs === lastTs &&
    isDeepStrictEqual([moved.after, moved.inherited], [overwrites, [entered, left]]);
  const after = isBack ? moved.before : rulesAfterMove(overwrites, left, entered);
  const change = { from: from.categoryId, before: overwrites, after, inherited: [left, entered], lastTs };
  conversations.update(id, { channel: { ...to, overwrites: after, moved: change } });
  return isClosed(after) && !isClosed(overwrites);
}

function isClosed(overwrites: readonly Overwrite[]): boolean {
  return overwrites.some(({ deny }) => deny.includes("channels.view"));
}

type Place = Layout["channels"][number];

/** Answers the same as `move`; false for a channel that stays in its category. */
function putInPlace(
  service: Service,
  standing: Standing,
  /** What this person may do in the channel. */
  rights: Rights,
  { id, channel }: ConversationRecord,
  { categoryId, position }: Place,
): boolean {
  if (!channel) return false;
  const { org } = standing;
  demand(rights, "channels.manage", MANAGE);
  const rules = rulesOf(service, org, categoryId);
  const there = rightsWithin(standing.rights, standing, rules);
  demand(there, "channels.manage", MANAGE);
  const placed = { ...channel, categoryId, position };
  if (channel.categoryId === categoryId) {
    conversationTables(service).conversations.update(id, { channel: placed });
    return false;
  }
  demand(there, "channels.view", "You can't move a channel to where you don't see it any more.");
  const hasRules = rules.length > 0 || rulesOf(service, org, channel.categoryId).length > 0;
  if (hasRules) demandAccess(rights);
  return move(service, id, channel, placed);
}

function rulesOf(service: Service, org: OrgRecord, categoryId: string | null): readonly Overwrite[] {
  if (categoryId === null) return [];
  const category = orgTables(service).categories.get(categoryId);
  if (category?.orgId === org.id) return category.overwrites;
  throw new ApiFailure(404, "not_found", "That category isn't there any more.");
}

/** Gives how many people have lost a channel that moved, and how many channels keep their old category's closed door. */
async function arrange(
  service: Service,
  standing: Standing,
  layout: Layout,
): Promise<{ removed: number; closed: number }> {
  const { org, userId } = standing;
  const { categories } = orgTables(service);
  const standings = new Standings(service, userId);
  // Whoever moved one that is closed to them could open it for themselves by a category of their own.
  const seen = channelsIn(service, org.id).filter((channel) =>
    standings.sees(channel, membershipOf(service, channel.id, userId)),
  );
  const channels = new Map(seen.map((channel) => [channel.id, channel]));
  if (layout.categories.length > 0) demand(standing.rights, "channels.manage", MANAGE);
  const known = layout.categories.filter((id) => categories.get(id)?.orgId === org.id);
  if (known.length + layout.channels.length === 0) return { removed: 0, closed: 0 };
  const { lost, closed } = service.store.together(() => {
    log(service, org.id, userId, { action: "channel.order" });
    for (const [position, id] of known.entries()) categories.update(id, { position });
    const fromElsewhere = new Set<string>();
    let closed = 0;
    for (const place of layout.channels) {
      const channel = channels.get(place.id);
      if (channel?.channel?.categoryId !== place.categoryId) {
        if ((layout.moved ?? place.id) !== place.id) continue;
        fromElsewhere.add(place.id);
      }
      if (!channel) throw new ApiFailure(404, "not_found", "That channel isn't there any more.");
      if (putInPlace(service, standing, standings.at(channel), channel, place)) closed += 1;
    }
    if (fromElsewhere.size === 0) return { lost: [], closed };
    const changed = channelsIn(service, org.id).filter(({ id }) => fromElsewhere.has(id));
    return { lost: syncChannels(service, org, undefined, changed), closed };
  });
  announceOrg(service, org.id);
  return { removed: await countOthers(lost, userId), closed };
}
