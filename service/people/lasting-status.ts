/**
 * Somebody's bio and the status that they set for a while are one text, with one emoji. The bio waits here until the
 * status is over, and then comes back.
 */
import type { ProfileRecord } from "./records";

type Status = Pick<ProfileRecord, "statusText" | "statusEmoji" | "statusExpiresAt">;

export function endedStatus({ lastingStatus }: ProfileRecord): Partial<ProfileRecord> {
  const { text = null, emoji = null } = lastingStatus ?? {};
  return { statusText: text, statusEmoji: emoji, statusExpiresAt: null, lastingStatus: undefined };
}

/** What else changes when somebody changes their status. */
export function besidesStatus(profile: ProfileRecord, change: Partial<Status>): Partial<ProfileRecord> {
  const { statusText, statusEmoji = null, statusExpiresAt } = change;
  const isPassing = profile.statusExpiresAt !== null;
  if (statusExpiresAt) {
    const now = { text: profile.statusText, emoji: profile.statusEmoji };
    return { lastingStatus: isPassing ? profile.lastingStatus : now };
  }
  if (!isPassing) return {};
  // Taken back before its time.
  if (statusExpiresAt === null && !statusText && !statusEmoji) return endedStatus(profile);
  const isNewBio = statusText !== undefined && statusText !== profile.statusText;
  if (!isNewBio && statusExpiresAt === undefined) return {};
  return { statusEmoji, statusExpiresAt: null, lastingStatus: undefined };
}
