/** Who may reach the user, who sees what of them, and whom they have blocked. */
import * as v from "valibot";
import { UserSummary } from "../../contract/people/people-records";
import { enumOrUnknown, orNull, record } from "../../contract/reading/record";
import type { ApiOwner } from "../application/api/api";
import { path, withQuery } from "../application/api/path";

/**
 * The three lists differ in their last and middle steps, so a value of one isn't always valid in
 * another. The types of the labels and the reading of answers both follow from them.
 */
export const DM_POLICIES = ["everyone", "communities", "connections"] as const;
export const REQUEST_POLICIES = ["everyone", "communities", "nobody"] as const;
export const GROUP_ADD_POLICIES = ["everyone", "friends", "nobody"] as const;

/**
 * Keyed by the list above: a policy added there doesn't compile until it has a label here.
 */
export const DM_POLICY_LABELS: Readonly<Record<(typeof DM_POLICIES)[number], string>> = {
  everyone: "Everyone",
  communities: "People in your communities",
  connections: "Only your connections",
};

export const REQUEST_POLICY_LABELS: Readonly<Record<(typeof REQUEST_POLICIES)[number], string>> = {
  everyone: "Everyone",
  communities: "People in your communities",
  nobody: "Nobody",
};

export const GROUP_ADD_POLICY_LABELS: Readonly<Record<(typeof GROUP_ADD_POLICIES)[number], string>> = {
  everyone: "Everyone",
  friends: "Friends",
  nobody: "Nobody",
};

/** "unknown" was set in a newer version. */
export const MessagingPrivacy = record({
  dmPolicy: enumOrUnknown(DM_POLICIES),
  requestPolicy: enumOrUnknown(REQUEST_POLICIES),
  groupAddPolicy: v.optional(enumOrUnknown(GROUP_ADD_POLICIES)),
  suggestable: v.optional(v.boolean()),
});
export type MessagingPrivacy = v.InferOutput<typeof MessagingPrivacy>;

/**
 * Who may see a single detail of the profile, apart from the policies above, which are about
 * making contact.
 */
export const PRIVACY_AUDIENCES = ["everyone", "contacts", "nobody"] as const;

/**
 * Strict, unlike the policies: a value outside the list fails the whole answer instead of becoming
 * "unknown".
 */
const audience = v.picklist(PRIVACY_AUDIENCES);

/**
 * One audience for each detail, and two for being found. The user's own record reads the same
 * settings with each key optional.
 */
export const PrivacySettings = record({
  photo: audience,
  bio: audience,
  name: audience,
  birthday: audience,
  phone: audience,
  lastSeen: audience,
  findByPhone: audience,
  findByUsername: audience,
});
export type PrivacySettings = v.InferOutput<typeof PrivacySettings>;

/**
 * Settings never chosen may be missing here, but those present must still be one of the audiences.
 */
const OwnPrivacyAnswer = record({ user: record({ privacy: v.partial(PrivacySettings) }) });
/**
 * The answer to a save has to hold all the settings, even if only one was changed.
 */
const PrivacyAnswer = record({ privacy: PrivacySettings });
const BlocksAnswer = record({ userIds: v.array(v.string()) });
/**
 * `user` is null when nobody has the number.
 */
const FoundAnswer = record({ user: orNull(UserSummary) });

export function fetchMessagingPrivacy({ api }: ApiOwner): Promise<MessagingPrivacy> {
  return api.json("GET", "/v1/users/me/messaging", MessagingPrivacy);
}

/**
 * Takes only what changes, and gives back the settings as the server then holds them. Callers
 * should go on with that answer and not with what they sent.
 */
export function saveMessagingPrivacy(
  { api }: ApiOwner,
  changes: Partial<MessagingPrivacy>,
): Promise<MessagingPrivacy> {
  return api.json("PUT", "/v1/users/me/messaging", MessagingPrivacy, { body: changes });
}

/** What was never chosen is left out, and stands for everyone. */
export async function fetchPrivacySettings({ api }: ApiOwner): Promise<Partial<PrivacySettings>> {
  // The privacy settings come as part of the user's own record; the rest of it isn't passed on.
  return (await api.json("GET", "/v1/users/me", OwnPrivacyAnswer)).user.privacy;
}

/**
 * Reads from one route and writes to another: fetching goes through the user's record, saving
 * through its privacy part. The result is complete, while that of fetchPrivacySettings may have
 * gaps.
 */
export async function savePrivacySettings(
  { api }: ApiOwner,
  changes: Partial<PrivacySettings>,
): Promise<PrivacySettings> {
  return (await api.json("PUT", "/v1/users/me/privacy", PrivacyAnswer, { body: changes })).privacy;
}

/**
 * Only ids; names and pictures have to come from elsewhere.
 */
export async function fetchBlockedUsers({ api }: ApiOwner): Promise<string[]> {
  return (await api.json("GET", "/v1/blocks", BlocksAnswer)).userIds;
}

/**
 * Gives nothing back, so a list fetched before has to be brought up to date by the caller. The
 * same goes for unblockUser.
 */
export async function blockUser({ api }: ApiOwner, userId: string): Promise<void> {
  await api.call("POST", "/v1/blocks", { body: { userId } });
}

export async function unblockUser({ api }: ApiOwner, userId: string): Promise<void> {
  await api.call("DELETE", path`/v1/blocks/${userId}`);
}

/** Null also when it can't be asked: whoever looks for a number learns no more than that nobody was found. */
export async function findUserByPhone({ api }: ApiOwner, phone: string): Promise<UserSummary | null> {
  // "+49 (30) 123-45" becomes "+493012345". The leading plus has to stay, as it marks the country
  // code.
  const place = withQuery("/v1/users/by-phone", { phone: phone.replace(/[\s()-]/g, "") });
  // Catches a lost connection, a refusal and an answer that can't be read alike. Callers therefore
  // can't tell a failure from a number nobody has.
  const answer = await api.json("GET", place, FoundAnswer).catch(() => null);
  return answer?.user ?? null;
}
