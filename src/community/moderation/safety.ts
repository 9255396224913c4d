/** How a community protects itself and its members: who may post, locks and pauses, guests, nicknames, stages. */
import * as v from "valibot";
import { OrgSafety } from "../../../contract/communities/community-records";
import { MEMBER_LIMITS } from "../../../contract/communities/member-limits";
import { orNull, record } from "../../../contract/reading/record";
import { DAY_MS, HOUR_MS, MINUTE_MS } from "../../../contract/time/durations";
import type { ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";
import { refreshCommunities } from "../../application/engine/connection/places";
import type { Engine } from "../../application/engine/engine";

/** The optional parts of the service behind these screens. */
export const COMMUNITY_ADMIN_FEATURES = {
  permissions: "community-permissions",
  safety: "community-safety",
  settings: "community-settings",
} as const;

/**
 * Holds the same length twice because the two requests of pauseOrLockCommunity need different
 * forms: a lock sends the word, a pause works out its end from the milliseconds.
 */
export interface LockDuration {
  label: string;
  /** The service's own word for it. */
  duration: "15m" | "1h" | "8h" | "1d";
  /**
   * Has to agree with duration, since nothing derives one from the other.
   */
  ms: number;
}

export const MENU_LOCK_DURATIONS: readonly LockDuration[] = [
  { label: "15 minutes", duration: "15m", ms: 15 * MINUTE_MS },
  { label: "1 hour", duration: "1h", ms: HOUR_MS },
  { label: "8 hours", duration: "8h", ms: 8 * HOUR_MS },
  { label: "1 day", duration: "1d", ms: DAY_MS },
];

/**
 * The labels are put in lower case after "Lock for", so "A day" reads "Lock for a day".
 */
export const COMMUNITY_LOCK_DURATIONS: readonly LockDuration[] = [
  { label: "15 min", duration: "15m", ms: 15 * MINUTE_MS },
  { label: "1 hour", duration: "1h", ms: HOUR_MS },
  { label: "A day", duration: "1d", ms: DAY_MS },
];

/**
 * Without a service word, unlike LockDuration: these are lengths in milliseconds only, so they
 * can't be passed as the choice of a lock.
 */
export const PAUSE_DURATIONS: readonly { label: string; ms: number }[] = [
  { label: "1 hour", ms: HOUR_MS },
  { label: "6 hours", ms: 6 * HOUR_MS },
  { label: "24 hours", ms: DAY_MS },
  { label: "7 days", ms: 7 * DAY_MS },
];

export const TIMEOUT_DURATIONS: readonly { label: string; ms: number }[] = [
  { label: "60 seconds", ms: MINUTE_MS },
  { label: "5 minutes", ms: 5 * MINUTE_MS },
  { label: "10 minutes", ms: 10 * MINUTE_MS },
  { label: "1 hour", ms: HOUR_MS },
  { label: "1 day", ms: DAY_MS },
  { label: "1 week", ms: 7 * DAY_MS },
];

/** For pauses, locks and timeouts, which end by themselves. */
export function isActiveUntil(until: number | null | undefined, now: number): until is number {
  // The end itself no longer counts: with until and now both 5000 this is false, with until at
  // 5001 it is true. Null and undefined mean that nothing is active. Both values must be
  // milliseconds where now comes from Date.now().
  return typeof until === "number" && until > now;
}

interface VerificationLevel {
  level: OrgSafety["verificationLevel"];
  label: string;
  hint: string;
}

/**
 * From the loosest to the strictest, which is also the order of the options in WhoCanPostCard. The
 * hint of each later level names "Low" instead of repeating it, so a change to Low's rule changes
 * the meaning of those hints.
 */
export const VERIFICATION_LEVELS: readonly VerificationLevel[] = [
  { level: "none", label: "None", hint: "Anyone in the community can post." },
  { level: "low", label: "Low", hint: "Their account needs a verified email." },
  {
    level: "medium",
    label: "Medium",
    hint: "Low, plus an account and a membership at least 5 minutes old.",
  },
  {
    level: "high",
    label: "High",
    hint: "Low, plus an account 5 minutes old and a membership 10 minutes old.",
  },
];

export const NEW_ACCOUNT_GATES: readonly { gate: OrgSafety["newAccountGate"]; label: string }[] = [
  { gate: "off", label: "Off" },
  { gate: "10m", label: "Younger than 10 minutes" },
  { gate: "1h", label: "Younger than 1 hour" },
  { gate: "1d", label: "Younger than 1 day" },
  { gate: "7d", label: "Younger than 7 days" },
];

/**
 * An answer that leaves out activityAlerts reads as having them on.
 */
const SecuritySettings = record({
  /** Until then nobody new joins. */
  invitesPausedUntil: orNull(v.number()),
  /** Until then members can't start to write to each other directly. */
  dmsPausedUntil: orNull(v.number()),
  activityAlerts: v.optional(v.boolean(), true),
});
export type SecuritySettings = v.InferOutput<typeof SecuritySettings>;

/**
 * Takes only the fields to change and returns the complete settings as the service now has them.
 */
export async function updateOrgSecurity(
  engine: Engine,
  orgId: string,
  changes: Partial<SecuritySettings>,
): Promise<SecuritySettings> {
  const place = path`/v1/orgs/${orgId}/security`;
  const saved = await engine.api.json("PUT", place, SecuritySettings, { body: changes });
  // Runs after the save, so that the communities are read with the change in them. If the save
  // fails the error goes to the caller and nothing is refreshed.
  await refreshCommunities(engine);
  return saved;
}

export function fetchSafety({ api }: ApiOwner, orgId: string): Promise<OrgSafety> {
  return api.json("GET", path`/v1/orgs/${orgId}/safety`, OrgSafety);
}

/**
 * Returns the service's whole answer and not the changes, so a caller can replace what it shows
 * with it.
 */
export async function saveSafety(
  engine: Engine,
  orgId: string,
  changes: Partial<OrgSafety>,
): Promise<OrgSafety> {
  const saved = await engine.api.json("PUT", path`/v1/orgs/${orgId}/safety`, OrgSafety, { body: changes });
  await refreshCommunities(engine);
  return saved;
}

/** A lock also keeps members from posting; a pause only keeps new ones out. Null ends either. */
export async function pauseOrLockCommunity(
  engine: Engine,
  orgId: string,
  choice: LockDuration | null,
  lock: boolean,
): Promise<void> {
  if (!lock) {
    // A pause is sent as a moment on this device's clock: one hour chosen at 1,000,000 gives
    // 4,600,000. Without a choice the expression is null, which ends the pause.
    await updateOrgSecurity(engine, orgId, { invitesPausedUntil: choice && Date.now() + choice.ms });
    return;
  }
  // A lock is sent as a length in the service's own word, so its end doesn't depend on this
  // device's clock. Null unlocks.
  const body = { duration: choice?.duration ?? null };
  await engine.api.call("PUT", path`/v1/orgs/${orgId}/lock`, { body });
  await refreshCommunities(engine);
}

export async function saveGuestPolicy(
  engine: Engine,
  orgId: string,
  policy: { guestsAllowed: boolean; guestMaxDays: number | null },
): Promise<void> {
  // Both fields are sent each time, so the caller has to pass the current value of the one it
  // doesn't change.
  await engine.api.call("PUT", path`/v1/orgs/${orgId}/guest-policy`, { body: policy });
  await refreshCommunities(engine);
}

/**
 * "  hi " becomes "hi"; a text of nothing but spaces becomes null.
 */
export function trimToNull(text: string): string | null {
  return text.trim() || null;
}

/** What is wrong with a nickname; an empty one takes it away. */
export function checkNickname(text: string): string | null {
  const { nickname: longest } = MEMBER_LIMITS;
  // Spreading counts code points and not UTF-16 units, so an emoji made of a surrogate pair counts
  // as one. Spaces at the ends don't count. Null means that nothing is wrong, which includes the
  // empty nickname.
  return [...text.trim()].length > longest ? `Keep it to ${longest} characters.` : null;
}

/**
 * A nickname of only spaces counts as none. Any other is returned as it is, with the spaces at its
 * ends.
 */
export function nicknameOrName(name: string, nickname: string | null | undefined): string {
  return nickname?.trim() ? nickname : name;
}

const NicknameAnswer = record({ nickname: orNull(v.string()) });

/**
 * Null takes the nickname away. The communities are not refreshed here, so the caller has to put
 * the returned nickname where it is shown.
 */
export async function setMemberNickname(
  { api }: ApiOwner,
  orgId: string,
  userId: string,
  nickname: string | null,
): Promise<string | null> {
  const place = path`/v1/orgs/${orgId}/members/${userId}/nickname`;
  return (await api.json("PUT", place, NicknameAnswer, { body: { nickname } })).nickname;
}

const StageAnswer = record({ speakerIds: v.array(v.string()) });

/** Brings somebody up to speak, or back among the listeners; answers who speaks now. */
export async function setStageSpeaker(
  { api }: ApiOwner,
  conversationId: string,
  userId: string,
  speaks: boolean,
): Promise<string[]> {
  // Both directions use this one address; PUT makes the person a speaker and DELETE takes that
  // back. Either answer lists all speakers, so the caller can replace its list.
  const place = path`/v1/conversations/${conversationId}/stage/speakers/${userId}`;
  return (await api.json(speaks ? "PUT" : "DELETE", place, StageAnswer)).speakerIds;
}
