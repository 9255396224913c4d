/** What new members answer, and what that gives them. */
import * as v from "valibot";
import {
  firstMissingRequiredPrompt,
  ONBOARDING_LIMITS,
} from "../../contract/communities/onboarding-settings";
import { signedInUser } from "../accounts/sessions";
import { endRole, giveRole, takeRole } from "../communities/role-holders";
import { announceConversation, announceTo } from "../conversations/announce";
import { letIn } from "../conversations/membership";
import { ApiFailure } from "../failure";
import { tellOtherDevices } from "../other-devices";
import { memberId, membershipOf } from "../rights/access";
import {
  checkAgreed,
  type FirstStepsRecord,
  firstStepsTables,
  mustFinish,
  type Question,
  type QuestionOption,
  questionsOf,
  stepsOf,
} from "../rights/first-steps";
import { announceOrg } from "../rights/org-members";
import type { ConversationRecord, WayIn } from "../rights/records";
import { type Standing, Standings, standingIn } from "../rights/standing";
import { orgTables, placeTables } from "../rights/tables";
import { wasTaken } from "../rights/taken-roles";
import type { Routes } from "../router";
import type { Service } from "../service";
import { givenBy } from "./questions";

/**
 * As many ids as a member could send by choosing each option of a full set of questions. A longer
 * list is refused before anything is looked up.
 */
const MOST_ANSWERS = ONBOARDING_LIMITS.prompts * ONBOARDING_LIMITS.options;

/**
 * The ids aren't compared with the questions here. Those that no question holds fall out in
 * answer(), so a page that still shows a deleted option can send it.
 */
const answersBody = v.object({ optionIds: v.pipe(v.array(v.string()), v.maxLength(MOST_ANSWERS)) });

export function answerRoutes(service: Service): Routes {
  return {
    "POST /v1/orgs/:org/onboarding/answers": async (call) => {
      // Nothing after this await waits again, so no other request comes between reading the
      // member's earlier steps and storing the new ones.
      const { optionIds } = await call.json(answersBody);
      const { user } = signedInUser(service, call);
      const standing = standingIn(service, call.param("org"), user.id);
      answer(service, standing, new Set(optionIds));
      return { ok: true };
    },

    "POST /v1/orgs/:org/onboarding/finish": (call) => {
      const { user, session } = signedInUser(service, call);
      const standing = standingIn(service, call.param("org"), user.id);
      const steps = stepsOf(service, standing);
      // Rules come before questions: who has done neither is told rules_not_agreed first.
      checkAgreed(service, standing);
      checkAnswered(service, standing, steps);
      // Finishing a second time keeps the first time.
      const finishedAt = steps.finishedAt ?? service.now();
      const startChannelId = service.store.together(() => {
        firstStepsTables(service).steps.put({ ...steps, finishedAt });
        return enterStart(service, standing);
      });
      tellOtherDevices(service, user.id, session, { t: "org.updated" });
      return {
        onboardingRequired: questionsOf(service, standing.org.id).requiredSince !== null,
        onboardingDone: true,
        startChannelId,
        mustFinishOnboarding: mustFinish(service, standing),
      };
    },
  };
}

/**
 * Goes by the stored answers, so they have to be sent before finishing. Guests pass, because
 * answer() refuses them and a required question would hold them up for good.
 */
function checkAnswered(service: Service, { org, role }: Standing, { answers }: FirstStepsRecord): void {
  const { enabled, prompts } = questionsOf(service, org.id);
  // Answers are null until some are sent. A Set made from null is empty, so nothing counts as
  // answered then.
  const missing = firstMissingRequiredPrompt(prompts, new Set(answers));
  if (!enabled || role === "GUEST" || !missing) return;
  throw new ApiFailure(403, "question_not_answered", `Answer "${missing.title}" first.`);
}

/** The whole new set: what it doesn't hold any more is taken back. */
function answer(service: Service, standing: Standing, chosen: ReadonlySet<string>): void {
  const { org, userId, role, member } = standing;
  const { enabled, prompts } = questionsOf(service, org.id);
  if (!enabled) throw new ApiFailure(403, "forbidden", "This community doesn't ask its members anything.");
  if (role === "GUEST") throw new ApiFailure(403, "forbidden", "Guests can't have roles here.");
  checkSingle(prompts, chosen);
  const steps = stepsOf(service, standing);
  const known = prompts.flatMap((prompt) => prompt.options);
  const wasChosen = ({ id }: QuestionOption) => steps.answers?.includes(id) === true;
  const options = known.filter(({ id }) => chosen.has(id));
  // With Cook stored and Cook and Bake chosen, only Bake's roles are new. A role that was taken by
  // hand comes back only by way of this list.
  const newRoleIds = roleIdsOf(options.filter((option) => !wasChosen(option)));
  const givenUpIds = roleIdsOf(known.filter((option) => wasChosen(option) && !chosen.has(option.id)));
  const { roles: offered, channels } = givenBy(service, standing, options);
  // What somebody has taken away comes back with a new answer, and not with one that was there before.
  const roles = offered.filter(({ id }) => newRoleIds.includes(id) || !wasTaken(service, id, userId));
  // Asked about roles and channels alike. What another chosen option still gives isn't gone, even
  // when the option that first gave it was given up.
  const isGone = (id: string) => ![...roles, ...channels].some((given) => given.id === id);

  const left = steps.channelIds.filter(isGone);
  const opened = service.store.together(() => {
    for (const id of steps.roleIds.filter(isGone)) {
      const before = orgTables(service).roles.get(id);
      // A role is taken when the member gave up an option that names it, and merely ended when it
      // can't be given at the moment, as when it is archived. After that second kind the same
      // answers can give it again.
      if (before) (givenUpIds.includes(id) ? takeRole : endRole)(service, org, before, userId);
    }
    for (const one of roles) giveRole(service, org, one, userId);
    for (const id of left) leaveChannel(service, id, userId);
    // Holds just the channels that the member wasn't in before. One that they had joined by
    // themselves isn't recorded, and so isn't left when the answers change.
    const entered = channels.flatMap((channel) =>
      enter(service, channel, userId, "joined") ? [channel.id] : [],
    );
    // Only roles that came by answers may go by answers. If Ben held Bakers beforehand and then
    // chooses Cook and Bake, Cooks alone is recorded. When he sends the same again he holds Cooks
    // already, but the earlier record keeps it his own.
    const isOwn = (id: string) => !member.roleIds.includes(id) || steps.roleIds.includes(id);
    firstStepsTables(service).steps.put({
      ...steps,
      answers: options.map(({ id }) => id),
      answeredAt: service.now(),
      roleIds: roles.map(({ id }) => id).filter(isOwn),
      channelIds: [...steps.channelIds.filter((id) => !isGone(id)), ...entered],
    });
    return entered;
  });
  // Announced after everything is stored. Channels that were left are also announced to the member
  // by id, who may not be in them any more.
  for (const id of [...left, ...opened]) announceConversation(service, id);
  for (const id of left) announceTo(service, id, [userId]);
  announceOrg(service, org.id);
}

const roleIdsOf = (options: readonly QuestionOption[]) =>
  options.flatMap(({ roles }) => roles.map(({ id }) => id));

function checkSingle(prompts: readonly Question[], chosen: ReadonlySet<string>): void {
  // Two chosen options of a single question are refused, none is fine here: whether a required one
  // is missing is looked at on finishing. Ids from other questions don't count.
  const isDouble = ({ single, options }: Question) =>
    single && options.filter(({ id }) => chosen.has(id)).length > 1;
  const broken = prompts.find(isDouble);
  if (broken) throw new ApiFailure(400, "invalid_request", `Choose one answer to "${broken.title}".`);
}

/** Tells whether the member has just come in. What isn't open to them stays closed. */
function enter(service: Service, conversation: ConversationRecord, userId: string, wayIn?: WayIn): boolean {
  // False for those who were in already, so that callers neither record nor announce an entry that
  // didn't happen.
  if (membershipOf(service, conversation.id, userId)) return false;
  // Roles that came with the answers count already.
  if (!new Standings(service, userId).sees(conversation, undefined)) return false;
  letIn(service, conversation, userId, { wayIn });
  return true;
}

function leaveChannel(service: Service, channelId: string, userId: string): void {
  const { conversations, members } = placeTables(service);
  // Everybody is in it by now.
  if (!conversations.get(channelId)?.channel?.autoJoin) members.remove(memberId(channelId, userId));
}

/** The channel may have gone since it was chosen. */
function enterStart(service: Service, { org, userId }: Standing): string | null {
  const channelId = org.startChannelId;
  const conversation = channelId === null ? undefined : placeTables(service).conversations.get(channelId);
  if (!conversation || conversation.archived) return null;
  if (enter(service, conversation, userId)) announceConversation(service, conversation.id);
  // Asked afresh, because enter() says false both to those who were in already and to those who
  // may not come in. Only the first get the id.
  return membershipOf(service, conversation.id, userId) ? conversation.id : null;
}
