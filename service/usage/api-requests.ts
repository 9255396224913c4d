/** How often a community was asked for something, on each day that can be looked at. */
import { dayOf } from "../calendar-day";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";

const KEPT_DAYS = 90;

interface RequestsRecord {
  /** The community's. */
  id: string;
  days: readonly { day: number; count: number }[];
}

function requestTable({ store }: Service) {
  return store.table<RequestsRecord>("org_requests");
}

export function addRequests(service: Service, orgId: string, more: number): void {
  // What an address names may be anything.
  if (!orgTables(service).orgs.get(orgId)) return;
  const today = dayOf(service.now());
  const earlier = (requestTable(service).get(orgId)?.days ?? []).filter(({ day }) => day > today - KEPT_DAYS);
  const count = more + (earlier.find(({ day }) => day === today)?.count ?? 0);
  const days = [...earlier.filter(({ day }) => day !== today), { day: today, count }];
  requestTable(service).note({ id: orgId, days });
}

export function requestsOn(service: Service, orgId: string): (day: number) => number {
  const days = requestTable(service).get(orgId)?.days ?? [];
  return (day) => days.find((known) => known.day === day)?.count ?? 0;
}

/** For a community that ends. */
export function removeRequests(service: Service, orgId: string): void {
  requestTable(service).remove(orgId);
}
