/** People as the service describes them: the short form of lists, the full profile, and the look they share. */
import * as v from "valibot";
import {
  colour,
  enumOrUnknown,
  integer,
  lenient,
  lenientAbsent,
  list,
  lowerCaseColour,
  nullIfInvalid,
  orNull,
  record,
  shownName,
  shownWords,
  text,
} from "../reading/record";
import { AVATAR_EFFECTS, Collectible, NAME_EFFECTS } from "./collectible-records";
import { LINKED_ACCOUNT_PROVIDERS } from "./linked-account-providers";

export const NAME_FONTS = ["pixel", "arcade", "script", "block", "tech", "mono"] as const;
export type NameFont = (typeof NAME_FONTS)[number];

/** An animated avatar. */
export const AvatarMedia = record({ kind: v.picklist(["gif", "webp", "video"]), rev: integer });
export type AvatarMedia = v.InferOutput<typeof AvatarMedia>;

export const ProfileBanner = record({ kind: v.picklist(["jpeg", "gif", "webp"]), rev: integer });
export type ProfileBanner = v.InferOutput<typeof ProfileBanner>;

/** A community's short tag, worn beside a name. */
export const CommunityTag = record({
  orgId: v.string(),
  text: text(8),
  color: lenient(lowerCaseColour, null),
});
export type CommunityTag = v.InferOutput<typeof CommunityTag>;

export const ProfileStyle = record({
  collectibles: lenientAbsent(list(Collectible, 8)),
  /** A built-in decoration, or "c_" and the id of a custom one. */
  decoration: lenient(v.pipe(v.string(), v.regex(/^(?:[a-z0-9-]{2,32}|c_[a-z0-9]{16})$/)), null),
  effect: lenient(v.picklist(AVATAR_EFFECTS), null),
  accent: lenient(lowerCaseColour, null),
  nameFont: lenient(v.picklist(NAME_FONTS), null),
  nameColors: lenient(v.pipe(list(colour, 3), v.minLength(1)), null),
  nameEffect: lenient(v.picklist(NAME_EFFECTS), null),
  /** The community whose tag is worn. */
  tagOrgId: orNull(v.string()),
  themeColors: lenient(v.pipe(list(lowerCaseColour, 2), v.minLength(1)), null),
  shownBadge: lenient(v.picklist(["bug-hunter", "artist", "none"]), null),
});
export type ProfileStyle = v.InferOutput<typeof ProfileStyle>;

const person = {
  id: v.string(),
  username: shownName,
  displayName: shownName,
  /** An index into the avatar palette. */
  avatarColor: v.optional(integer, 0),
  statusText: orNull(shownWords),
  statusEmoji: orNull(shownName),
  photoRev: orNull(v.number()),
  online: orNull(v.boolean()),
  presence: lenient(v.picklist(["online", "idle", "dnd", "offline"]), null),
  // Lists may leave these out, which isn't the same as having none.
  pronouns: v.nullish(shownName),
  avatarMedia: nullIfInvalid(AvatarMedia),
  profileStyle: nullIfInvalid(ProfileStyle),
  tag: nullIfInvalid(CommunityTag),
  bot: v.pipe(
    v.nullish(v.boolean()),
    v.transform((bot) => bot || undefined),
  ),
};

export const UserSummary = record({
  ...person,
  notificationsPaused: orNull(v.boolean()),
  /** Only on people from another server. */
  homeServer: orNull(v.string()),
  role: orNull(v.string()),
  /** The role in the community that the list belongs to. */
  orgRole: orNull(v.string()),
});
export type UserSummary = v.InferOutput<typeof UserSummary>;

export const ProfileLink = record({ label: text(40), url: v.pipe(v.string(), v.startsWith("https://")) });
export type ProfileLink = v.InferOutput<typeof ProfileLink>;

export const ProfilePin = record({
  id: v.pipe(v.string(), v.regex(/^(?:[a-z0-9-]{2,32}|p_[a-z0-9]{16})$/)),
  kind: lenient(v.picklist(["vantro", "community"]), "community"),
  name: text(64),
  description: orNull(text(200)),
  animated: lenient(v.boolean(), false),
  community: orNull(record({ id: v.string(), name: shownName })),
  since: orNull(v.number()),
});
export type ProfilePin = v.InferOutput<typeof ProfilePin>;

/** An account elsewhere, with a few things that the person did there lately. */
export const LinkedAccount = record({
  provider: enumOrUnknown(LINKED_ACCOUNT_PROVIDERS),
  name: shownName,
  url: v.string(),
  itemsKind: shownName,
  items: list(record({ title: shownName, subtitle: v.nullable(shownName), url: v.nullable(v.string()) }), 10),
  updatedAt: v.number(),
});
export type LinkedAccount = v.InferOutput<typeof LinkedAccount>;

const mutualCommunity = record({
  id: v.string(),
  name: shownName,
  photoRev: v.nullable(v.number()),
  joinedAt: v.number(),
});

export const UserProfile = record({
  ...person,
  profileBanner: lenient(ProfileBanner, null),
  aboutMe: orNull(shownWords),
  links: lenient(list(ProfileLink, 5), []),
  badges: lenient(
    v.pipe(
      v.array(v.string()),
      v.transform((badges) => badges.filter((badge) => badge === "bug-hunter")),
    ),
    [],
  ),
  statusExpiresAt: orNull(v.number()),
  /** Not every service says it. */
  notificationsPaused: v.nullish(v.boolean()),
  notificationsPausedUntil: orNull(v.number()),
  firstName: orNull(shownName),
  lastName: orNull(shownName),
  identityKey: v.string(),
  fingerprint: v.string(),
  lastSeenAt: orNull(v.number()),
  presenceMode: orNull(enumOrUnknown(["auto", "idle", "dnd", "invisible"])),
  presenceUntil: orNull(v.number()),
  /** From then on somebody may replace the keys of the user's own devices. */
  freshStartFrom: orNull(v.number()),
  memberSince: v.nullish(v.number()),
  mutualCommunities: v.nullish(list(mutualCommunity, 200), []),
  decorationArtist: v.pipe(
    v.nullish(v.boolean()),
    v.transform((artist) => artist === true),
  ),
  pins: lenient(list(ProfilePin, 100), []),
  level: lenient(v.pipe(integer, v.minValue(1)), null),
  connections: lenient(list(LinkedAccount, 20), []),
});
export type UserProfile = v.InferOutput<typeof UserProfile>;
