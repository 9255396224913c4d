/** How much waits for an answer by this user, as one of a community's moderators. */
import type { Engine } from "../../application/engine/engine";
import { useServerFeature } from "../../application/state/engine-context";
import { serviceCache } from "../../application/state/service-cache";
import { useServed } from "../../application/state/use-served";
import { holdsPermission, useOrgDetail } from "../permissions/access";
import { fetchApplications } from "./moderation-api";
import { fetchReports } from "./reports-api";

const countOf = (load: (engine: Engine, orgId: string) => Promise<number>) =>
  serviceCache({ load, follows: "moderationRev" });

const waitingApplications = countOf(
  async (engine, orgId) => (await fetchApplications(engine, orgId, "pending")).pending,
);
const openReports = countOf(async (engine, orgId) => (await fetchReports(engine, orgId, "open")).open);

/** By the page on which they are answered. Nothing for whoever may answer none. */
export function useWaitingCounts(orgId: string | null): { applications: number; reports: number } {
  const { perms } = useOrgDetail(orgId);
  const answersApplications =
    useServerFeature("join-applications") && holdsPermission(perms, "members.approve");
  const answersReports = useServerFeature("reports") && holdsPermission(perms, "reports.view");
  return {
    applications: useServed(waitingApplications, answersApplications ? orgId : null).value ?? 0,
    reports: useServed(openReports, answersReports ? orgId : null).value ?? 0,
  };
}

/** Said where one enters the community's settings. Null for nothing. */
export function useWaitingTotal(orgId: string): { count: number; words: string } | null {
  const { applications, reports } = useWaitingCounts(orgId);
  const count = applications + reports;
  return count > 0 ? { count, words: `${count} waiting for an answer` } : null;
}
