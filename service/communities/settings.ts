/** What the people who look after a community set once: its own link, its profile's links and its guests. */
import * as v from "valibot";
import {
  COMMUNITY_SETTINGS_LIMITS,
  validateInviteSlug,
  validateProfileLink,
} from "../../contract/communities/community-settings-rules";
import { MEMBER_LIMITS } from "../../contract/communities/member-limits";
import { signedInUser } from "../accounts/sessions";
import { conversationTables } from "../conversations/tables";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { baseRev, checkBase, revisionOf } from "../list-revisions";
import { visibleName } from "../names";
import { log } from "../rights/activity-log";
import { nameChanges } from "../rights/change-names";
import { firstStepsTables, questionsOf } from "../rights/first-steps";
import { endOfStay } from "../rights/guests";
import { isOpenToAll } from "../rights/open-channels";
import { announceOrg, countPeople } from "../rights/org-members";
import type { OrgRecord } from "../rights/records";
import { demand, type Standing, standingIn } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";

/** A link of its own is for communities that exist beyond their founder. */
const SLUG_MIN_MEMBERS = 5;

/**
 * Trimmed before the length is measured, so a text of nothing but spaces is refused as empty.
 */
const text = (longest: number) => v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(longest));
const colour = v.nullable(v.pipe(v.string(), v.regex(/^#[0-9a-f]{6}$/i), v.toLowerCase()));
const LIMITS = COMMUNITY_SETTINGS_LIMITS;
const link = v.pipe(
  v.object({ label: v.pipe(visibleName, v.maxLength(LIMITS.linkLabel)), url: text(LIMITS.linkUrl) }),
  v.check((given) => validateProfileLink(given) === null),
);

/**
 * What isn't sent stays as it is, while null clears a colour, the invite link or the start
 * channel. The slug is trimmed and lowercased before its checks, so " MyClub " becomes "myclub"
 * and passes the letter rule, which "2024" doesn't.
 */
const settingsBody = v.partial(
  v.object({
    name: v.pipe(visibleName, v.maxLength(LIMITS.name)),
    accent: colour,
    background: colour,
    links: v.pipe(v.array(link), v.maxLength(LIMITS.links)),
    inviteSlug: v.nullable(
      v.pipe(
        v.string(),
        v.trim(),
        v.toLowerCase(),
        v.regex(/[a-z]/, "A link of its own needs at least one letter."),
        v.check((slug) => validateInviteSlug(slug) === null),
      ),
    ),
    onboardingRequired: v.boolean(),
    startChannelId: v.nullable(v.string()),
    baseRev,
  }),
);
/**
 * Both fields have to be sent, as the policy is saved as a whole; null stands for no limit in
 * days.
 */
const guestBody = v.object({
  guestsAllowed: v.boolean(),
  guestMaxDays: v.nullable(
    v.pipe(v.number(), v.safeInteger(), v.minValue(1), v.maxValue(MEMBER_LIMITS.guestDays)),
  ),
});

export function settingsRoutes(service: Service): Routes {
  const { orgs, membersOf, members } = orgTables(service);
  // Reading the settings needs the same right as changing them, so all three routes begin here.
  const edited = (call: Call): Standing => {
    const { user } = signedInUser(service, call);
    const standing = standingIn(service, call.param("org"), user.id);
    demand(standing.rights, "workspace.edit", "Only owners and admins can change the community.");
    return standing;
  };
  return {
    "GET /v1/orgs/:org/settings": (call) => describe(service, edited(call).org),

    "PUT /v1/orgs/:org/settings": async (call) => {
      const { baseRev, ...body } = await call.json(settingsBody);
      // `onboardingRequired` is kept with the first-steps questions and not in the community's
      // record, so it must not reach `orgs.update`.
      const { onboardingRequired, ...changes } = body;
      const { org, userId } = edited(call);
      // The links are replaced as one list, so they alone need a base to compare with. An empty
      // list counts as sent too, so clearing the links is also checked.
      if (changes.links) checkBase(baseRev, org.links);
      checkSlug(service, org, changes.inviteSlug);
      checkStart(service, org, changes.startChannelId);
      // All checks are done by now. Onboarding, the log line and the record are saved together,
      // and the updated record comes out for the answer.
      const changed = service.store.together(() => {
        if (onboardingRequired !== undefined) requireOnboarding(service, org, onboardingRequired);
        log(service, org.id, userId, { action: "org.update", detail: nameChanges(body) });
        return orgs.update(org.id, changes);
      });
      announceOrg(service, org.id);
      return describe(service, changed);
    },

    "PUT /v1/orgs/:org/guest-policy": async (call) => {
      const policy = await call.json(guestBody);
      const { org, userId } = edited(call);
      // Worked out once, so that all guests who are cut short get the same moment.
      const latest = endOfStay(service, policy);
      service.store.together(() => {
        orgs.update(org.id, policy);
        // Without a latest end there is nobody to cut short, and the list of guests isn't even
        // read.
        for (const { id, expiresAt } of latest === null
          ? []
          : membersOf.list({ orgId: org.id, role: "GUEST" })) {
          // Stays are shortened and never extended. If the latest end is in 30 days, a guest with
          // 10 days left keeps them, while one with 90 days or no end at all is set to 30.
          if (latest !== null && (expiresAt ?? Number.POSITIVE_INFINITY) > latest)
            members.update(id, { expiresAt: latest });
        }
        log(service, org.id, userId, { action: "org.update", detail: "guests" });
      });
      announceOrg(service, org.id);
      return { ok: true };
    },
  };
}

function checkSlug(service: Service, org: OrgRecord, slug?: string | null): void {
  // Clearing the link or sending the present one again needs no check, so a community that has
  // shrunk below the minimum can keep its link.
  if (!slug || slug === org.inviteSlug) return;
  const { orgs } = orgTables(service);
  if (countPeople(service, org.id) < SLUG_MIN_MEMBERS) {
    throw new ApiFailure(403, "too_few_members", `A link of its own unlocks at ${SLUG_MIN_MEMBERS} members.`);
  }
  // The community's own link can't be found here, since an unchanged one has returned above.
  // Capitals make no difference, as the body was lowercased.
  if (orgs.find(({ inviteSlug }) => inviteSlug === slug)) {
    throw new ApiFailure(409, "slug_taken", "Another community has that link already.");
  }
}

/** Those who are there already go on as before. */
function requireOnboarding(service: Service, { id }: OrgRecord, isRequired: boolean): void {
  const known = questionsOf(service, id);
  // Asking for it again keeps the first moment: required since 1000 and sent again at 5000, it
  // stays 1000. Switched off it becomes null, and switching it on later starts from that time.
  const requiredSince = isRequired ? (known.requiredSince ?? service.now()) : null;
  // The rest of the record is spread in because `put` gets a whole record, and the questions would
  // be missing from it otherwise.
  firstStepsTables(service).questions.put({ ...known, requiredSince });
}

/** Whoever joins has to find something there. */
function checkStart(service: Service, org: OrgRecord, channelId?: string | null): void {
  if (!channelId || channelId === org.startChannelId) return;
  const conversation = conversationTables(service).conversations.get(channelId);
  // For an unknown id, or a conversation that is no channel, `format` is undefined and the text
  // check below fails.
  const { voice, format } = conversation?.channel ?? {};
  const isForTalk = !conversation?.archived && !voice && format === "text";
  // A channel of another community gets the same answer as one that doesn't exist, so the error
  // doesn't tell which it was.
  if (conversation?.orgId !== org.id || !isForTalk || !isOpenToAll(service, conversation)) {
    throw new ApiFailure(400, "invalid_request", "Choose a text channel that everybody sees.");
  }
}

/**
 * Reads the member count and the onboarding state anew, so after a save the answer holds what was
 * just stored. `linksRev` is what a client sends back as `baseRev` when it changes the links.
 */
function describe(
  service: Service,
  { id, name, accent, background, links, inviteSlug, startChannelId }: OrgRecord,
) {
  const { requiredSince } = questionsOf(service, id);
  return {
    name,
    accent,
    background,
    links,
    linksRev: revisionOf(links),
    inviteSlug,
    inviteSlugMinMembers: SLUG_MIN_MEMBERS,
    memberCount: countPeople(service, id),
    onboardingRequired: requiredSince !== null,
    onboardingRequiredSince: requiredSince,
    startChannelId,
  };
}
