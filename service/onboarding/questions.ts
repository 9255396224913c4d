/** The questions for new members. Each answer can give roles and open channels to whoever chooses it. */
import * as v from "valibot";
import { ONBOARDING_LIMITS } from "../../contract/communities/onboarding-settings";
import { signedInUser } from "../accounts/sessions";
import { beyondPowers, holdsPowersOf, isAdministrative, mayHandOn } from "../communities/role-powers";
import { ApiFailure } from "../failure";
import { withKeptIds } from "../kept-ids";
import { baseRev, checkBase, revisionOf } from "../list-revisions";
import { visibleName } from "../names";
import { log } from "../rights/activity-log";
import {
  firstStepsTables,
  type GivenRole,
  type Question,
  type QuestionOption,
  questionsOf,
  stepsOf,
} from "../rights/first-steps";
import { announceOrg } from "../rights/org-members";
import type { ConversationRecord, RoleRecord } from "../rights/records";
import { demand, type Standing, standingIn } from "../rights/standing";
import { orgTables, placeTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";

/**
 * Shared by questions and their options. The length is measured after trimming.
 */
const title = v.pipe(visibleName, v.maxLength(ONBOARDING_LIMITS.title));
const ids = v.optional(v.pipe(v.array(v.string()), v.maxLength(50)), []);

/**
 * An id comes along when the option was saved before. Without one it is new, and nothing that it
 * names has been accepted earlier.
 */
const optionBody = v.object({
  id: v.optional(v.string()),
  title,
  emoji: v.nullable(v.pipe(v.string(), v.trim(), v.maxLength(ONBOARDING_LIMITS.emoji))),
  roleIds: ids,
  channelIds: ids,
});
type OptionBody = v.InferOutput<typeof optionBody>;

const promptBody = v.object({
  id: v.optional(v.string()),
  title,
  single: v.boolean(),
  required: v.boolean(),
  options: v.pipe(v.array(optionBody), v.minLength(1), v.maxLength(ONBOARDING_LIMITS.options)),
});

const questionsBody = v.object({
  enabled: v.boolean(),
  prompts: v.pipe(v.array(promptBody), v.maxLength(ONBOARDING_LIMITS.prompts)),
  baseRev,
});

export function questionRoutes(service: Service): Routes {
  const { questions } = firstStepsTables(service);
  return {
    "GET /v1/orgs/:org/onboarding": (call) => {
      const { user } = signedInUser(service, call);
      return describe(service, standingIn(service, call.param("org"), user.id));
    },

    "PUT /v1/orgs/:org/onboarding": async (call) => {
      const { enabled, prompts, baseRev } = await call.json(questionsBody);
      const { user } = signedInUser(service, call);
      const standing = standingIn(service, call.param("org"), user.id);
      const { org, rights } = standing;
      // Checked before anything is compared or built, so those without the right learn nothing
      // about the revision.
      demand(rights, "workspace.edit", "Only owners and admins can change the questions.");
      const before = questionsOf(service, org.id);
      // This pair has to match the one that describe() makes rev from, in content and order, or a
      // page could no longer save what it has just read.
      checkBase(baseRev, [before.enabled, before.prompts]);
      // Options of all questions together, so one that is moved to another question can keep its
      // id and with it the members' answers.
      const known = before.prompts.flatMap(({ options }) => options);
      const saved = withKeptIds(prompts, before.prompts, "question").map((prompt): Question => {
        const options = withKeptIds(prompt.options, known, "answer");
        // Roles and channels are checked while the new list is built, before the store is touched,
        // so one refused option leaves all questions as they were.
        return { ...prompt, options: options.map((option) => optionFrom(service, standing, option, known)) };
      });
      service.store.together(() => {
        // Spreading the old record keeps its other fields, among them requiredSince, which this
        // request doesn't set.
        questions.put({ ...before, enabled, prompts: saved });
        log(service, org.id, user.id, { action: "org.update", detail: "onboarding" });
      });
      announceOrg(service, org.id);
      return { ok: true };
    },
  };
}

function optionFrom(
  service: Service,
  standing: Standing,
  { roleIds, channelIds, emoji, ...option }: OptionBody & { id: string },
  known: readonly QuestionOption[],
): QuestionOption {
  // Missing for a new option, which is then held to the full checks. For a known one, what has
  // gone since is dropped and not refused.
  const before = known.find(({ id }) => id === option.id);
  return {
    ...option,
    emoji: emoji || null,
    roles: [...new Set(roleIds)].flatMap((id) => {
      const given = before?.roles.find((role) => role.id === id);
      return roleFrom(service, standing, id, given) ?? [];
    }),
    channelIds: [...new Set(channelIds)].filter((id) => {
      // An open channel stays. One that is closed or gone falls out quietly if the option had it
      // before, and is refused if it is new.
      const isOpen = publicChannel(service, standing, id) !== null;
      if (isOpen || before?.channelIds.includes(id)) return isOpen;
      throw new ApiFailure(400, "invalid_request", "Answers can only open public channels.");
    }),
  };
}

/**
 * Whoever saves the questions can only put roles into them that they may hand out. What others have put there stays, and
 * what has gone meanwhile goes here as well.
 */
function roleFrom(
  service: Service,
  standing: Standing,
  id: string,
  before: GivenRole | undefined,
): GivenRole | null {
  const { org, rights } = standing;
  const role = activeRole(service, org.id, id);
  // Archived counts as gone here: saving while a role is archived takes it out of the option, and
  // bringing the role back doesn't put it in again.
  if (!role && before) return null;
  if (!role) throw new ApiFailure(404, "not_found", "That role isn't there any more.");
  if (rights.has("roles.assign") && !isAdministrative(role) && mayHandOn(service, standing, role)) {
    // The saver's rights are stored with the role as the limit for later. Each saving by somebody
    // who may hand it out replaces them, so they can widen or narrow.
    return { id, within: [...rights] };
  }
  // The saver may not hand this role out, but it was here already. It stays with the rights of
  // whoever offered it, not with theirs.
  if (before) return before;
  if (!isAdministrative(role)) throw beyondPowers();
  throw new ApiFailure(403, "forbidden", "Answers can't give roles with administrative permissions.");
}

function activeRole(service: Service, orgId: string, id: string): RoleRecord | null {
  const role = orgTables(service).roles.get(id);
  // An id from another community is treated like one that doesn't exist.
  return role?.orgId === orgId && !role.archived ? role : null;
}

function publicChannel(service: Service, { org }: Standing, id: string): ConversationRecord | null {
  const conversation = placeTables(service).conversations.get(id);
  // A conversation that isn't a channel has no kind and so doesn't pass.
  const isOpen = conversation?.orgId === org.id && conversation.channel?.kind === "PUBLIC";
  return isOpen && !conversation.archived ? conversation : null;
}

/** What an answer gives as things are now: roles may hold more than when they were chosen. */
export function givenBy(service: Service, standing: Standing, options: readonly QuestionOption[]) {
  // Looks at each role as it is today. If it was offered by somebody without members.timeout and
  // has gained that since, the stored rights don't cover it and it is left out, until somebody who
  // may hand it out saves again. Roles that became administrative are left out as well.
  const roles = options
    .flatMap((option) => option.roles)
    .flatMap(({ id, within }) => {
      const role = activeRole(service, standing.org.id, id);
      return role && holdsPowersOf(role, new Set(within)) && !isAdministrative(role) ? [role] : [];
    });
  // Channels that were archived, deleted or made private since are passed over without an error.
  const channels = options
    .flatMap(({ channelIds }) => channelIds)
    .flatMap((id) => publicChannel(service, standing, id) ?? []);
  return { roles: [...new Set(roles)], channels: [...new Set(channels)] };
}

function describe(service: Service, standing: Standing) {
  const { enabled, prompts } = questionsOf(service, standing.org.id);
  const { answers, answeredAt } = stepsOf(service, standing);
  // In the order of the questions, and without options that have been deleted, so the answers
  // shown follow both.
  const known = prompts.flatMap(({ options }) => options.map(({ id }) => id));
  // Roles go out as bare ids, without the rights stored beside them. The revision is made from the
  // stored questions, not from this shortened form. Answers stay null until there are some; an
  // empty list is truthy and comes out as a list.
  return {
    enabled,
    rev: revisionOf([enabled, prompts]),
    prompts: prompts.map((prompt) => ({
      ...prompt,
      options: prompt.options.map(({ roles, channelIds, ...option }) => ({
        ...option,
        roleIds: roles.flatMap(({ id }) => (activeRole(service, standing.org.id, id) ? [id] : [])),
        channelIds: channelIds.filter((id) => publicChannel(service, standing, id)),
      })),
    })),
    answered: answers && known.filter((id) => answers.includes(id)),
    answeredAt,
  };
}
