/** What keeps people of a community quiet for a while where they could write otherwise. */
import { MINUTE_MS } from "../../contract/time/durations";
import { ApiFailure } from "../failure";
import type { Service } from "../service";
import type { Access } from "./access";
import { checkFirstSteps } from "./first-steps";
import { moderates, refusal } from "./posting-rules";
import { keepsOrder, leads } from "./rights";
import { orgsWithoutDms, type SafetyRecord, safetyOf } from "./safety";
import { isBanned, timeoutOf } from "./sanctions";
import { type Standing, Standings } from "./standing";
import { checkAccountStanding } from "./warnings";

/** How old somebody's account and membership have to be. */
const WAITS: Readonly<Record<SafetyRecord["verificationLevel"], { account: number; membership: number }>> = {
  none: { account: 0, membership: 0 },
  low: { account: 0, membership: 0 },
  medium: { account: 5 * MINUTE_MS, membership: 5 * MINUTE_MS },
  high: { account: 5 * MINUTE_MS, membership: 10 * MINUTE_MS },
};

/** Whoever is suspended, timed out or banned is heard nowhere, not through a program either. */
export function checkMayBeHeard(service: Service, orgId: string | null, userId: string): void {
  checkAccountStanding(service, userId, "suspended");
  if (orgId !== null && isBanned(service, "bans", orgId, userId)) {
    throw new ApiFailure(403, "banned", "You've been banned from this community.");
  }
  if (orgId === null || timeoutOf(service, orgId, userId) === null) return;
  throw new ApiFailure(403, "timed_out", "You're timed out in this community. You can read, but not post.");
}

/** Nor does anybody take part in a community before the first steps: not in what others see. */
export function checkTakesPartIn(service: Service, standing: Standing): void {
  checkMayBeHeard(service, standing.org.id, standing.userId);
  checkFirstSteps(service, standing);
}

export function checkTakesPart(service: Service, { conversation, member, standings }: Access): void {
  const standing = conversation.orgId === null ? null : standings.in(conversation.orgId);
  if (standing) checkTakesPartIn(service, standing);
  else checkMayBeHeard(service, null, member.userId);
}

export function checkHolds(service: Service, access: Access): void {
  checkTakesPart(service, access);
  const standing = heldStanding(access);
  if (!standing) return;
  checkUnlocked(service, access);
  checkVerified(service, standing, safetyOf(service, standing.org.id).verificationLevel);
}

/** While a community is locked, only those who keep order write there. */
export function checkUnlocked(service: Service, access: Access): void {
  const standing = heldStanding(access);
  const until = standing && safetyOf(service, standing.org.id).lockedUntil;
  if (until === null) return;
  const { status, code, message } = refusal("community_locked_posting");
  throw new ApiFailure(status, code, message, { until });
}

/** Null for who is held by nothing there. */
function heldStanding({ conversation, standings }: Access): Standing | null {
  const standing = conversation.orgId === null ? null : standings.in(conversation.orgId);
  return !standing || leads(standing) || moderates(standings.at(conversation)) ? null : standing;
}

/** Whom somebody has given a role is known here. What everybody gets says nothing. */
function checkVerified(
  service: Service,
  { userId, roles, member }: Standing,
  level: SafetyRecord["verificationLevel"],
): void {
  if (level === "none" || roles.some(({ autoAssign }) => autoAssign.mode === "none")) return;
  const refuse = (details: object) => {
    const message = "This community asks newcomers to wait a little, or to verify their email.";
    return new ApiFailure(403, "verification_required", message, details);
  };
  const [account] = service.accounts.listBy("userId", userId);
  if (!account?.verified) throw refuse({ reason: "email" });
  const wait = WAITS[level];
  const now = service.now();
  // A time that is still to come was told by a clock that has been set back, and nobody knows when that was.
  const endOf = (since: number, waitMs: number) => (since > now ? now : since + waitMs);
  const allowedAt = Math.max(endOf(account.createdAt, wait.account), endOf(member.joinedAt, wait.membership));
  if (allowedAt > now) throw refuse({ reason: "wait", allowedAt });
}

export function checkMayBegin(service: Service, userId: string, otherId: string): void {
  checkAccountStanding(service, userId, "very_limited");
  if (!isHeldFrom(service, userId, otherId)) return;
  const message = "New direct messages between members of your community are paused for now.";
  throw new ApiFailure(403, "dms_paused", message);
}

/** Members may still turn to those who keep order, and these to them. */
export function isHeldFrom(service: Service, userId: string, otherId: string): boolean {
  return orgsWithoutDms(service).some((orgId) =>
    [userId, otherId].every((id) => {
      const standing = new Standings(service, id).in(orgId);
      return standing && !keepsOrder(standing);
    }),
  );
}
