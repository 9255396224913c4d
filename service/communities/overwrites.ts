/** What categories and channels change for everyone, for roles and for single members. */
import * as v from "valibot";
import { memberOfSubject, memberSubject } from "../../contract/communities/rule-subjects";
import { signedInUser } from "../accounts/sessions";
import { announceConversation } from "../conversations/announce";
import { conversationTables } from "../conversations/tables";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { baseRev, checkBase, revisionOf } from "../list-revisions";
import { membershipOf, visibleConversation } from "../rights/access";
import { log } from "../rights/activity-log";
import { type Capability, CHANNEL_CAPABILITIES, capabilityEntry } from "../rights/capabilities";
import { announceOrg, channelsIn } from "../rights/org-members";
import { answersTo } from "../rights/rank";
import {
  type ActivityRecord,
  BASE_ROLE_NAMES,
  type CategoryRecord,
  type ConversationRecord,
  type Overwrite,
} from "../rights/records";
import {
  allowedNow,
  communityRights,
  type Holder,
  inheritedOverwrites,
  mayView,
  type Rights,
  rightsWithin,
} from "../rights/rights";
import { demand, everyonePermissions, orgMemberId, type Standing, Standings } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { countOthers, syncChannels } from "./letting-in";

const MOST_SUBJECTS = 100;

const capabilities = v.pipe(
  v.array(v.picklist(CHANNEL_CAPABILITIES)),
  v.maxLength(CHANNEL_CAPABILITIES.length),
);
const overwriteBody = v.object({ subject: v.string(), allow: capabilities, deny: capabilities, baseRev });
type OverwriteBody = v.InferOutput<typeof overwriteBody>;

/** A category or a channel, as far as this is about it. */
interface Target {
  standing: Standing;
  rights: Rights;
  overwrites: readonly Overwrite[];
  /** Such rules for it, without what people had kept for themselves and have lost since. */
  current(overwrites: readonly Overwrite[]): Overwrite[];
  /** From the outside in: for a channel those of its category, then its own. */
  levels: readonly { label: string; overwrites: readonly Overwrite[] }[];
  /** Whether the right to see it is enough for somebody, or they have been added. Its own overwrites can be others. */
  isSeenBy: (holder: Holder, rights: Rights, overwrites?: readonly Overwrite[]) => boolean;
  save(overwrites: Overwrite[]): ConversationRecord[];
  /** How the log names it. */
  noted: Pick<ActivityRecord, "action" | "target">;
}

export function overwriteRoutes(service: Service): Routes {
  const category = (call: Call) =>
    categoryTarget(service, call.param("category"), signedInUser(service, call).user.id);
  const channel = (call: Call) =>
    channelTarget(service, call.param("id"), signedInUser(service, call).user.id);
  return {
    "GET /v1/categories/:category/overwrites": (call) => describe(service, category(call)),
    "GET /v1/conversations/:id/overwrites": (call) => describe(service, channel(call)),

    "PUT /v1/categories/:category/overwrites": async (call) => {
      const body = await call.json(overwriteBody);
      return change(service, category(call), body);
    },

    "PUT /v1/conversations/:id/overwrites": async (call) => {
      const body = await call.json(overwriteBody);
      const answer = await change(service, channel(call), body);
      announceConversation(service, call.param("id"));
      return answer;
    },

    "GET /v1/categories/:category/permission-preview": (call) => preview(service, category(call), call.url),
    "GET /v1/conversations/:id/permission-preview": (call) => preview(service, channel(call), call.url),
  };
}

function categoryTarget(service: Service, id: string, userId: string): Target {
  const { categories } = orgTables(service);
  const category = categories.get(id);
  const standing = category && new Standings(service, userId).in(category.orgId);
  if (!standing) throw new ApiFailure(404, "not_found", "That category isn't there any more.");
  const { name, orgId } = category;
  const current = (rules: readonly Overwrite[]) =>
    currentRules(service, orgId, rules, (one) => rightsWithin(one.rights, one, rules));
  const overwrites = current(category.overwrites);
  const rights = rightsWithin(standing.rights, standing, overwrites);
  if (!rights.has("channels.view"))
    throw new ApiFailure(404, "not_found", "That category isn't there any more.");
  return {
    standing,
    rights,
    overwrites,
    current,
    levels: [{ label: name, overwrites }],
    isSeenBy: () => true,
    save: (changed) => {
      categories.update(id, { overwrites: changed });
      return channelsIn(service, orgId).filter(({ channel }) => channel?.categoryId === id);
    },
    noted: { action: "category.access", target: null },
  };
}

function channelTarget(service: Service, id: string, userId: string): Target {
  const { conversation, standings } = visibleConversation(service, id, userId);
  const { channel, orgId, name } = conversation;
  const standing = orgId === null ? null : standings.in(orgId);
  if (!channel || !standing)
    throw new ApiFailure(403, "forbidden", "Only channels have permissions of their own.");
  const category = categoryOf(service, channel.categoryId);
  const current = (rules: readonly Overwrite[]) => {
    const ruled = { ...conversation, channel: { ...channel, overwrites: [...rules] } };
    return currentRules(service, standing.org.id, rules, ({ userId }) =>
      new Standings(service, userId).at(ruled),
    );
  };
  const overwrites = current(channel.overwrites);
  const inherited = {
    label: category?.name ?? "",
    overwrites: inheritedOverwrites(channel, category?.overwrites ?? []),
  };
  return {
    standing,
    rights: standings.at(conversation),
    overwrites,
    current,
    levels: [...(category ? [inherited] : []), { label: `#${name}`, overwrites }],
    isSeenBy: (holder, held, own = overwrites) => {
      const place = { kind: channel.kind, overwrites: [...inherited.overwrites, ...own] };
      return mayView(place, holder, held, membershipOf(service, id, holder.userId));
    },
    save: (changed) => {
      const settings = { ...channel, overwrites: changed };
      return [conversationTables(service).conversations.update(id, { channel: settings })];
    },
    noted: { action: "channel.access", target: id },
  };
}

/** Whoever looks sees who is let in, and lets others in again by a rule that lasts. */
function currentRules(
  service: Service,
  orgId: string,
  overwrites: readonly Overwrite[],
  rightsOf: (standing: Standing) => Rights,
): Overwrite[] {
  return overwrites.flatMap((overwrite) => {
    if (!overwrite.kept) return [overwrite];
    const holder = new Standings(service, memberOfSubject(overwrite.subject) ?? "").in(orgId);
    const allow = holder ? [...allowedNow(overwrite, holder, rightsOf(holder))] : [];
    const kept = overwrite.kept.filter((key) => allow.includes(key));
    return allow.length + overwrite.deny.length > 0 ? [{ ...overwrite, allow, kept }] : [];
  });
}

function categoryOf(service: Service, categoryId: string | null): CategoryRecord | undefined {
  return categoryId === null ? undefined : orgTables(service).categories.get(categoryId);
}

async function change(service: Service, target: Target, { baseRev, ...changed }: OverwriteBody) {
  const { org, userId } = target.standing;
  checkBase(baseRev, target.overwrites);
  checkChange(service, target, changed);
  const { roles } = orgTables(service);
  // Rules for a role that is gone name nobody. What people are denied waits for the day on which they come back.
  const others = target.overwrites.filter(({ subject }) => {
    return subject !== changed.subject && (/^(?:everyone$|user:)/.test(subject) || roles.get(subject));
  });
  const isEmpty = changed.allow.length === 0 && changed.deny.length === 0;
  // Whoever changes something else about somebody doesn't give them for good what these have only kept.
  const before = target.overwrites.find(({ subject }) => subject === changed.subject);
  const kept = before?.kept?.filter((key) => changed.allow.includes(key));
  const next = kept ? { ...changed, kept } : changed;
  const overwrites = target.current(
    keepingOwn(target, isEmpty ? others : [...others, next], changed.subject),
  );
  if (overwrites.length > MOST_SUBJECTS) {
    throw new ApiFailure(403, "limit_reached", "There are too many rules here.");
  }
  const lost = service.store.together(() => {
    const channels = target.save(overwrites);
    const place = target.levels.at(-1)?.label ?? null;
    const personId = memberOfSubject(changed.subject);
    log(service, org.id, userId, {
      ...target.noted,
      ...(personId === null
        ? { detail: `${place} · ${describeSubject(service, target.standing, changed.subject)?.label}` }
        : { detail: place, personId }),
    });
    return syncChannels(service, org, undefined, channels);
  });
  announceOrg(service, org.id);
  // Whoever has shut themselves out notices.
  return describe(service, { ...target, overwrites }, await countOthers(lost, userId));
}

/**
 * Whoever takes something from everyone or from a role keeps it themselves: they could never give it back otherwise, nor
 * find a channel again that they have closed. Only a change to their own rules takes something from them.
 */
function keepingOwn(
  { standing, rights, levels, isSeenBy }: Target,
  overwrites: Overwrite[],
  changed: string,
): Overwrite[] {
  const subject = memberSubject(standing.userId);
  if (changed === subject) return overwrites;
  const none: Overwrite = { subject, allow: [], deny: [] };
  const { allow, deny, kept: before = [] } = overwrites.find((one) => one.subject === subject) ?? none;
  const chosen = allow.filter((key) => !before.includes(key));
  const others = overwrites.filter((one) => one.subject !== subject);
  const without = [...others, { subject, allow: chosen, deny }];
  const outside = levels.slice(0, -1).map((level) => level.overwrites);
  const left = [...outside, without].reduce(
    (held, level) => rightsWithin(held, standing, level),
    standing.rights,
  );
  const isLost = (key: Capability) =>
    !left.has(key) || (key === "channels.view" && !isSeenBy(standing, left, without));
  const kept = CHANNEL_CAPABILITIES.filter((key) => rights.has(key) && isLost(key) && !deny.includes(key));
  if (kept.join() === before.join()) return overwrites;
  if (chosen.length + kept.length + deny.length === 0) return others;
  return [...others, { subject, allow: [...chosen, ...kept], deny, kept }];
}

/** Nobody gives, or gives back, what they don't hold themselves. */
function checkChange(service: Service, target: Target, { subject, allow, deny }: Overwrite): void {
  const { standing, rights, overwrites } = target;
  demand(rights, "channels.visibility", "You can see these rules but not change them.");
  if (!describeSubject(service, standing, subject)) {
    throw new ApiFailure(404, "not_found", "That role or member isn't in the community any more.");
  }
  const before = overwrites.find((overwrite) => overwrite.subject === subject);
  const isChanged = (key: Capability) =>
    allow.includes(key) !== (before?.allow.includes(key) ?? false) ||
    deny.includes(key) !== (before?.deny.includes(key) ?? false);
  const foreign = CHANNEL_CAPABILITIES.find((key) => isChanged(key) && !rights.has(key));
  if (foreign) {
    const { label } = capabilityEntry(foreign);
    const message = `You can only change what you may do yourself, which "${label}" isn't.`;
    throw new ApiFailure(403, "forbidden", message);
  }
  const deniesMore = deny.some((key) => !before?.deny.includes(key));
  const other = deniesMore && namedBy(service, standing, subject);
  if (other && other.userId !== standing.userId && !answersTo(other, standing)) {
    const message = "Only somebody above these people can take that from them.";
    throw new ApiFailure(403, "forbidden", message);
  }
}

/** The member whom rules name, or anybody who has the role that they name. */
function namedBy(service: Service, { org }: Standing, subject: string): Holder | null {
  const userId = memberOfSubject(subject);
  if (userId !== null) return new Standings(service, userId).in(org.id);
  const role = orgTables(service).roles.get(subject);
  return role ? { userId: "", role: "MEMBER", roles: [role] } : null;
}

/** Whom else a place lets in or keeps quiet is for those who look after it. */
function describe(service: Service, { standing, rights, overwrites }: Target, removed = 0) {
  const looksAfter = rights.has("channels.manage") || rights.has("channels.visibility");
  const own = ["everyone", memberSubject(standing.userId), ...standing.roles.map(({ id }) => id)];
  const shown = looksAfter ? overwrites : overwrites.filter(({ subject }) => own.includes(subject));
  const roles = orgTables(service)
    .roles.listBy("orgId", standing.org.id)
    .filter(({ id, archived }) => !archived && (looksAfter || own.includes(id)));
  return {
    overwrites: shown.flatMap((overwrite) => {
      const subject = describeSubject(service, standing, overwrite.subject);
      const { allow, deny } = overwrite;
      return subject ? [{ subject: overwrite.subject, allow, deny, ...subject }] : [];
    }),
    capabilities: CHANNEL_CAPABILITIES.map(describeCapability),
    roles: roles
      .sort((one, other) => one.position - other.position)
      .map(({ id, name, color }) => ({ id, name, color })),
    rev: revisionOf(overwrites),
    canManage: rights.has("channels.visibility"),
    removed,
  };
}

function describeCapability(key: Capability) {
  const { label, description } = capabilityEntry(key);
  return { key, label, description };
}

function describeSubject(service: Service, { org }: Standing, subject: string) {
  if (subject === "everyone") return { kind: "everyone", label: "@everyone", color: null };
  const { roles, members } = orgTables(service);
  const userId = memberOfSubject(subject);
  if (userId === null) {
    const role = roles.get(subject);
    return role?.orgId === org.id ? { kind: "role", label: role.name, color: role.color } : null;
  }
  const user = members.get(orgMemberId(org.id, userId)) && service.users.get(userId);
  return user ? { kind: "member", label: user.displayName, color: null } : null;
}

/** How the rights of the asker, of a member, or of somebody with one role come about. */
function preview(service: Service, target: Target, { searchParams }: URL) {
  const { standing, levels, isSeenBy } = target;
  const { holder, subject } = previewed(service, target, searchParams);
  let result = communityRights(holder, everyonePermissions(standing.org));
  const steps = [{ label: standing.org.name, rights: result }];
  for (const { label, overwrites } of levels) {
    result = rightsWithin(result, holder, overwrites);
    steps.push({ label, rights: result });
  }
  if (result.has("channels.view") && !isSeenBy(holder, result)) {
    result = new Set([...result].filter((key) => key !== "channels.view"));
    steps.push({ label: "Only for people who are added", rights: result });
  }
  return {
    base: BASE_ROLE_NAMES[holder.role],
    subject,
    steps: steps.map(({ label, rights }) => ({ label, effective: [...rights] })),
    capabilities: CHANNEL_CAPABILITIES.map((key) => {
      return { key, label: capabilityEntry(key).label, allowed: result.has(key) };
    }),
  };
}

function previewed(
  service: Service,
  { standing, rights }: Target,
  query: URLSearchParams,
): { holder: Holder; subject: string } {
  const roleId = query.get("roleId");
  const userId = query.get("userId");
  if (roleId === null && userId === null) return { holder: standing, subject: "Me" };
  demand(rights, "channels.visibility", "You can only see your own permissions.");
  if (userId !== null) {
    const other = new Standings(service, userId).in(standing.org.id);
    const subject = service.users.get(userId)?.displayName;
    if (other && subject !== undefined) return { holder: other, subject };
  }
  const role = roleId === null ? undefined : orgTables(service).roles.get(roleId);
  if (role?.orgId !== standing.org.id)
    throw new ApiFailure(404, "not_found", "There is no such role or member.");
  return { holder: { userId: "", role: "MEMBER", roles: [role] }, subject: role.name };
}
