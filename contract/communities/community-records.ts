/** Communities and teams: what channels belong to. */
import * as v from "valibot";
import {
  colour,
  enumOrUnknown,
  integer,
  lenient,
  lenientAbsent,
  lenientOrNull,
  list,
  lowerCaseColour,
  openRecord,
  orNull,
  record,
  shownName,
  shownWords,
} from "../reading/record";

/**
 * The bound is a check, not a correction: 0 passes, while -1 isn't raised to 0 but fails the
 * record around it.
 */
const count = v.pipe(integer, v.minValue(0));

export const OrgActivityAlert = openRecord({ count: integer, at: v.number() });
export type OrgActivityAlert = v.InferOutput<typeof OrgActivityAlert>;

/**
 * One entry that can't be read fails the whole guide, not just its list, and Org then reads the
 * guide as null. An absent list becomes an empty one, and keys that aren't named here are kept: a
 * guide with nothing but a colour comes out with that colour, a null welcome and two empty lists.
 */
export const CommunityGuide = openRecord({
  welcome: orNull(shownWords),
  tasks: v.optional(
    v.array(record({ id: v.optional(v.string()), title: shownName, channelId: orNull(v.string()) })),
    [],
  ),
  resources: v.optional(
    v.array(
      record({
        id: v.optional(v.string()),
        title: shownName,
        channelId: orNull(v.string()),
        description: v.nullish(shownWords),
      }),
    ),
    [],
  ),
});
export type CommunityGuide = v.InferOutput<typeof CommunityGuide>;

/**
 * Org reads this with orNull, which accepts null or nothing but doesn't catch a bad value. Absent
 * fields get their defaults, whereas a count of -1 makes the whole community unreadable.
 */
export const RulesChannelSummary = record({
  channelId: orNull(v.string()),
  required: v.optional(v.boolean(), false),
  count: v.optional(count, 0),
  /** When the user agreed. */
  agreedAt: orNull(v.number()),
  mustAgree: v.optional(v.boolean(), false),
});
export type RulesChannelSummary = v.InferOutput<typeof RulesChannelSummary>;

/**
 * Neither flag has a default: when one is missing, Org reads the lobby as null and keeps the rest
 * of the community.
 */
export const OrgLobbyState = record({ enabled: v.boolean(), seen: v.boolean() });
export type OrgLobbyState = v.InferOutput<typeof OrgLobbyState>;

/**
 * Org takes or drops this as one: an openByMe of -1 makes tickets null, even if the panels are
 * fine.
 */
export const OrgTicketsSummary = record({
  panels: list(record({ id: v.string(), name: shownName }), 10),
  maxOpenPerPerson: integer,
  openByMe: count,
});
export type OrgTicketsSummary = v.InferOutput<typeof OrgTicketsSummary>;

/**
 * Reading takes any string as the url. That it must be https is asked where a link is typed, by
 * validateProfileLink, which takes this same type.
 */
export const OrgLink = record({ label: shownName, url: v.string() });
export type OrgLink = v.InferOutput<typeof OrgLink>;

/**
 * An empty object is enough, since every field has a default. A level or gate that isn't listed is
 * read as "unknown" instead of failing, so code that tells them apart needs a case for it.
 */
export const OrgSafety = record({
  verificationLevel: v.optional(enumOrUnknown(["none", "low", "medium", "high"]), "none"),
  newAccountGate: v.optional(enumOrUnknown(["off", "10m", "1h", "1d", "7d"]), "off"),
  raidProtection: v.optional(v.boolean(), true),
  lockedUntil: orNull(v.number()),
  lockReason: orNull(v.string()),
});
export type OrgSafety = v.InferOutput<typeof OrgSafety>;

/** A community or a team; the service calls both orgs. */
export const Org = record({
  id: v.string(),
  name: shownName,
  slug: orNull(v.string()),
  description: orNull(shownWords),
  myRole: orNull(v.string()),
  /** By these, what stands over the channels is there from the first drawing on: all other rights come later. */
  canInvite: lenientAbsent(v.boolean()),
  canManageOrg: lenientAbsent(v.boolean()),
  memberCount: integer,
  createdAt: v.number(),
  photoRev: orNull(v.number()),
  accent: lenient(lowerCaseColour, null),
  bannerRev: orNull(v.number()),
  tag: lenient(v.pipe(v.string(), v.regex(/^[A-Z0-9]{2,4}$/)), null),
  guestsAllowed: v.optional(v.boolean(), true),
  guestMaxDays: orNull(v.number()),
  kind: v.optional(enumOrUnknown(["team", "community"]), "team"),
  visibility: v.optional(enumOrUnknown(["private", "public"]), "private"),
  joinPolicy: v.optional(enumOrUnknown(["invite", "open"]), "invite"),
  rules: orNull(shownWords),
  invitesPausedUntil: orNull(v.number()),
  dmsPausedUntil: orNull(v.number()),
  joinQuestions: orNull(list(shownWords, 10)),
  activityAlerts: v.optional(v.boolean(), true),
  activityAlert: orNull(OrgActivityAlert),
  guide: lenient(CommunityGuide, null),
  onboarding: v.optional(v.boolean(), false),
  rulesChannel: orNull(RulesChannelSummary),
  lobby: lenient(OrgLobbyState, null),
  tickets: lenient(OrgTicketsSummary, null),
  lockedUntil: lenientOrNull(v.number()),
  safety: lenientOrNull(OrgSafety),
  background: lenientOrNull(colour),
  links: lenientAbsent(list(OrgLink, 10)),
  inviteSlug: lenientOrNull(v.string()),
  onboardingRequired: lenientAbsent(v.boolean()),
  onboardingDone: lenientAbsent(v.boolean()),
  startChannelId: lenientOrNull(v.string()),
  mustFinishOnboarding: lenientAbsent(v.boolean()),
  /** For those who save these lists. The service refuses what was made from earlier ones. */
  listRevs: lenientAbsent(record({ guide: v.string(), joinQuestions: v.string() })),
});
/**
 * Keys read with lenientAbsent can be missing, so canInvite has three states: true, false and not
 * told.
 */
export type Org = v.InferOutput<typeof Org>;

/**
 * The action is any string, so one that is new to this code doesn't make the entry fail.
 */
export const OrgActivityEntry = record({
  id: v.number(),
  at: v.number(),
  action: v.string(),
  actorId: orNull(v.string()),
  actorName: orNull(v.string()),
  target: orNull(v.string()),
  detail: orNull(v.string()),
});
export type OrgActivityEntry = v.InferOutput<typeof OrgActivityEntry>;
