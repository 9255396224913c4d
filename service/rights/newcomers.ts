/** Who may come into a community just now, whichever way they take, and what happens when very many come at once. */
import { DAY_MS, HOUR_MS, MINUTE_MS } from "../../contract/time/durations";
import { ApiFailure } from "../failure";
import type { Service } from "../service";
import { log } from "./activity-log";
import { countPeople } from "./org-members";
import { changeSafety, type SafetyRecord, safetyOf } from "./safety";
import { isBanned } from "./sanctions";
import { checkAccountStanding } from "./warnings";

const GATES: Readonly<Record<SafetyRecord["newAccountGate"], number>> = {
  off: 0,
  "10m": 10 * MINUTE_MS,
  "1h": HOUR_MS,
  "1d": DAY_MS,
  "7d": 7 * DAY_MS,
};

const CROWD = { people: 10, withinMs: 10 * MINUTE_MS };
const RAID = { people: 60, withinMs: MINUTE_MS, lockedMs: 15 * MINUTE_MS };

/** Throws for whoever can't come in by themselves. */
export function checkMayJoin(service: Service, orgId: string, userId: string): void {
  checkAccountStanding(service, userId, "very_limited");
  const refusal = keptOut(service, orgId, userId) ?? closed(service, orgId);
  if (refusal) throw refusal;
}

/** Why nobody new comes in; null while the community is open. */
export function closed(service: Service, orgId: string): ApiFailure | null {
  const { lockedUntil, invitesPausedUntil } = safetyOf(service, orgId);
  if (lockedUntil !== null) {
    return new ApiFailure(
      403,
      "community_locked",
      "This community is locked. Nobody new can join right now.",
    );
  }
  if (invitesPausedUntil === null) return null;
  return new ApiFailure(403, "joining_paused", "Joining is paused in this community. Try again later.");
}

/** Why this person doesn't come in, whoever invites them. */
export function keptOut(service: Service, orgId: string, userId: string): ApiFailure | null {
  if (isBanned(service, "bans", orgId, userId)) {
    return new ApiFailure(403, "banned", "You've been banned from this community.");
  }
  const age = service.now() - (service.users.get(userId)?.createdAt ?? 0);
  // Who signed up while the clock was ahead has done so at a time that nobody knows.
  if (age < 0 || age >= GATES[safetyOf(service, orgId).newAccountGate]) return null;
  const message = "Your account is too new to join this community. Try again later.";
  return new ApiFailure(403, "account_too_new", message);
}

function countNewcomers(service: Service, orgId: string, withinMs: number): number {
  const after = { joinedAt: service.now() - withinMs };
  return (["MEMBER", "GUEST"] as const).reduce(
    (count, role) => count + countPeople(service, orgId, { role }, { after }),
    0,
  );
}

/** What moderators are told while unusually many people come in. */
export function activityAlertOf(service: Service, { id, activityAlerts }: SafetyRecord) {
  const count = activityAlerts ? countNewcomers(service, id, CROWD.withinMs) : 0;
  return count >= CROWD.people ? { count, at: service.now() } : null;
}

/** After somebody has come in by themselves. */
export function lockAgainstRaid(service: Service, orgId: string): void {
  const { raidProtection, lockedUntil } = safetyOf(service, orgId);
  if (!raidProtection || lockedUntil !== null) return;
  if (countNewcomers(service, orgId, RAID.withinMs) < RAID.people) return;
  service.store.together(() => {
    changeSafety(service, orgId, { lockedUntil: service.now() + RAID.lockedMs, lockReason: "raid" });
    log(service, orgId, "", { action: "org.lock", detail: "raid protection" });
  });
}
