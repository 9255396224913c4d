/** How much a community may have of each thing: as much as the service allows, or as whoever runs it has set for it. */
import { USAGE_METRIC_LABELS } from "../contract/communities/usage-labels";
import { ApiFailure } from "./failure";
import type { Service } from "./service";

/** Also of what this service doesn't have, because who runs it may set those limits, too. */
export const LIMITED = Object.keys(USAGE_METRIC_LABELS) as Limited[];
export type Limited = keyof typeof USAGE_METRIC_LABELS;

const OF_THE_SERVICE: Partial<Record<Limited, number>> = { "roles.custom": 250 };

const FULL: Partial<Record<Limited, (limit: number) => string>> = {
  members: (limit) => `This community is full: it has room for ${limit} people.`,
  "storage.bytes": () => "This community has no room left for files.",
  "roles.custom": (limit) => `A community has up to ${limit} roles.`,
};

interface OrgLimitsRecord {
  /** The community's. */
  id: string;
  limits: Partial<Record<Limited, number>>;
}

function limitTable({ store }: Service) {
  return store.table<OrgLimitsRecord>("org_limits");
}

export function ownLimits(service: Service, orgId: string): OrgLimitsRecord["limits"] {
  return limitTable(service).get(orgId)?.limits ?? {};
}

/** Null gives a limit up. Nothing is taken from a community that has more: only adding is refused. */
export function setLimits(
  service: Service,
  orgId: string,
  changes: Partial<Record<Limited, number | null>>,
): OrgLimitsRecord["limits"] {
  const limits = { ...ownLimits(service, orgId) };
  for (const key of LIMITED) {
    const limit = changes[key];
    if (limit === null) delete limits[key];
    else if (limit !== undefined) limits[key] = limit;
  }
  return limitTable(service).put({ id: orgId, limits }).limits;
}

export interface LimitInForce {
  limit: number | null;
  source: "server" | "workspace";
}

export function limitOf(service: Service, orgId: string, key: Limited): LimitInForce {
  const own = ownLimits(service, orgId)[key];
  if (own !== undefined) return { limit: own, source: "workspace" };
  return { limit: OF_THE_SERVICE[key] ?? null, source: "server" };
}

export function demandRoom(
  service: Service,
  orgId: string,
  key: Limited,
  { used, more = 1 }: { used: () => number; more?: number },
): void {
  const { limit } = limitOf(service, orgId, key);
  if (limit === null || more <= 0 || used() + more <= limit) return;
  const message = FULL[key]?.(limit) ?? "This community can't have more of these.";
  throw new ApiFailure(403, "limit_reached", message, { limit });
}

/** For a community that ends. */
export function removeLimits(service: Service, orgId: string): void {
  limitTable(service).remove(orgId);
}
