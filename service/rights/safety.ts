/** How a community protects itself: pauses and locks that end by themselves, and what it asks of newcomers. */
import type { Service } from "../service";

export interface SafetyRecord {
  /** The community's. */
  id: string;
  /** Until then nobody new comes in. */
  invitesPausedUntil: number | null;
  /** Until then members don't begin to write to each other directly. */
  dmsPausedUntil: number | null;
  /** Until then nobody new comes in, and only moderators write in channels. */
  lockedUntil: number | null;
  /** "raid" when the service did it. */
  lockReason: string | null;
  activityAlerts: boolean;
  verificationLevel: "none" | "low" | "medium" | "high";
  newAccountGate: "off" | "10m" | "1h" | "1d" | "7d";
  raidProtection: boolean;
  /** People answer them to apply. Null where they come in the usual way. */
  joinQuestions: string[] | null;
}

const CALM = {
  invitesPausedUntil: null,
  dmsPausedUntil: null,
  lockedUntil: null,
  lockReason: null,
  activityAlerts: true,
  verificationLevel: "none",
  newAccountGate: "off",
  raidProtection: true,
  joinQuestions: null,
} as const;

function safetyTable({ store }: Pick<Service, "store">) {
  return store.table<SafetyRecord>("community-safety");
}

/** What is over by now is left out. */
export function safetyOf(service: Service, orgId: string): SafetyRecord {
  const kept = { ...CALM, ...safetyTable(service).get(orgId), id: orgId };
  const running = (until: number | null) => (until !== null && until > service.now() ? until : null);
  const lockedUntil = running(kept.lockedUntil);
  return {
    ...kept,
    invitesPausedUntil: running(kept.invitesPausedUntil),
    dmsPausedUntil: running(kept.dmsPausedUntil),
    lockedUntil,
    lockReason: lockedUntil === null ? null : kept.lockReason,
  };
}

/** Who may come in and write, as those who decide it see it. */
export function safetySettings(safety: SafetyRecord) {
  const { verificationLevel, newAccountGate, raidProtection, lockedUntil, lockReason } = safety;
  return { verificationLevel, newAccountGate, raidProtection, lockedUntil, lockReason };
}

/** Communities whose members don't begin to write to each other for now. */
export function orgsWithoutDms(service: Service): string[] {
  const now = service.now();
  return safetyTable(service)
    .filter(({ dmsPausedUntil }) => dmsPausedUntil !== null && dmsPausedUntil > now)
    .map(({ id }) => id);
}

export function changeSafety(
  service: Service,
  orgId: string,
  changes: Partial<Omit<SafetyRecord, "id">>,
): SafetyRecord {
  return safetyTable(service).put({ ...safetyOf(service, orgId), ...changes });
}

/** For a community that ends. */
export function forgetSafety(service: Service, orgId: string): void {
  safetyTable(service).remove(orgId);
}
