/** What somebody says of themselves in one community, in place of what they say everywhere. */
import * as v from "valibot";
import type { UserProfile } from "../../contract/people/people-records";
import { DEFAULT_PROFILE_STYLE } from "../../contract/people/profile-style";
import { colour, integer, list, record, text } from "../../contract/reading/record";
import type { ApiOwner } from "../application/api/api";
import { path } from "../application/api/path";

/** Null follows the profile that everybody sees. */
const overrides = {
  aboutMe: v.nullable(text(300)),
  pronouns: v.nullable(text(40)),
  theme: v.nullable(v.pipe(list(colour, 2), v.minLength(1))),
};

const CommunityMemberProfile = record({
  orgId: v.string(),
  userId: v.string(),
  rev: integer,
  own: v.boolean(),
  profile: record({
    aboutMe: v.optional(overrides.aboutMe),
    pronouns: v.optional(overrides.pronouns),
    theme: v.optional(overrides.theme),
  }),
});
export type CommunityMemberProfile = v.InferOutput<typeof CommunityMemberProfile>;

export function fetchCommunityMemberProfile(
  { api }: ApiOwner,
  orgId: string,
  userId: string,
): Promise<CommunityMemberProfile> {
  return api.json("GET", path`/v1/orgs/${orgId}/members/${userId}/profile`, CommunityMemberProfile);
}

/** `baseRev` is the revision that the changes were made on; the service refuses an older one. */
export function saveCommunityMemberProfile(
  { api }: ApiOwner,
  orgId: string,
  userId: string,
  baseRev: number,
  profile: CommunityMemberProfile["profile"],
): Promise<CommunityMemberProfile> {
  const body = { baseRev, profile };
  return api.json("PUT", path`/v1/orgs/${orgId}/members/${userId}/profile`, CommunityMemberProfile, { body });
}

export function withCommunityProfile(
  user: UserProfile,
  { aboutMe, pronouns, theme }: CommunityMemberProfile["profile"],
): UserProfile {
  const style = user.profileStyle ?? DEFAULT_PROFILE_STYLE;
  return {
    ...user,
    aboutMe: aboutMe ?? user.aboutMe,
    pronouns: pronouns ?? user.pronouns,
    profileStyle: theme ? { ...style, themeColors: theme } : user.profileStyle,
  };
}
