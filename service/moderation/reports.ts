/** The reports of a community, for its moderators. They never learn who reported. */
import * as v from "valibot";
import { REPORT_LIMITS } from "../../contract/communities/report-records";
import { signedInUser } from "../accounts/sessions";
import { namedUser } from "../accounts/users";
import { ApiFailure } from "../failure";
import { log } from "../rights/activity-log";
import { demand, Standings, standingIn } from "../rights/standing";
import { placeTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { forgetOldReports, type ReportRecord, reportTable } from "./report-records";
import { noteOf } from "./subject";
import { tellModerators } from "./telling";

/**
 * An answer holds at most this many reports. With 250 open ones the list shows 200, while the
 * separately counted `open` still says 250.
 */
const MOST_LISTED = 200;

const decisionBody = v.object({
  status: v.picklist(["open", "actioned", "dismissed"]),
  note: noteOf(REPORT_LIMITS.note),
});

/**
 * Keyed by the new status, so each status that decisionBody lets through needs an entry here for
 * its line in the activity log.
 */
const ACTIONS = { open: "report.reopen", actioned: "report.handle", dismissed: "report.dismiss" } as const;

export function reportRoutes(service: Service): Routes {
  const { reports, reportsIn } = reportTable(service);
  return {
    "GET /v1/orgs/:org/reports": (call) => {
      const { user } = signedInUser(service, call);
      const { org, rights } = standingIn(service, call.param("org"), user.id);
      demand(rights, "reports.view", "You can't see the reports here.");
      // Runs before both the list and the count, so neither includes a report that this call
      // forgets.
      forgetOldReports(service);
      // Whatever isn't exactly "closed", a missing parameter included, falls back to the open
      // reports. "Closed" covers both actioned and dismissed.
      const state = call.url.searchParams.get("status") === "closed" ? "closed" : "open";
      const shown = reportsIn.list({ orgId: org.id, state }, { limit: MOST_LISTED, descending: true });
      return {
        reports: shown.map((report) => describe(service, report)),
        open: reportsIn.count({ orgId: org.id, state: "open" }),
      };
    },

    "PATCH /v1/reports/:report": async (call) => {
      // This is the handler's only await. From here on it runs in one go, so no other request to
      // this process can close the report between the check of its status and the update.
      const { status, note } = await call.json(decisionBody);
      const { user } = signedInUser(service, call);
      const report = reports.get(call.param("report"));
      // A report without a community, an unknown id and a community the caller has no standing in
      // all end in the same 404, so outsiders don't learn which ids exist.
      const standing = report?.orgId ? new Standings(service, user.id).in(report.orgId) : null;
      if (!report || !standing) throw new ApiFailure(404, "not_found", "That report isn't there any more.");
      demand(standing.rights, "reports.view", "You can't handle reports here.");
      if (report.targetUserId === user.id && standing.role !== "OWNER") {
        throw new ApiFailure(403, "forbidden", "This report is about you, so another moderator handles it.");
      }
      // The first decision stands: closing a closed report gives a 409. Reopening is let through
      // from any status, so actioned can become dismissed only by way of open.
      if (status !== "open" && report.status !== "open") throw handled(service, report);
      const changed = service.store.together(() => {
        const line = { action: ACTIONS[status], target: report.targetUserId, detail: note };
        log(service, standing.org.id, user.id, line);
        // Status and state have to change together, because the list filters by state. Reopening
        // also clears handledBy, which makes describe give null for handledAt.
        return reports.update(report.id, {
          status,
          state: status === "open" ? "open" : "closed",
          changedAt: service.now(),
          handledBy: status === "open" ? null : user.id,
          handledNote: note,
        });
      });
      tellModerators(service, standing.org, "reports.view", "org.reports");
      return { report: describe(service, changed) };
    },
  };
}

/** Whoever comes too late learns which answer counts. */
function handled(service: Service, { handledBy, status }: ReportRecord): ApiFailure {
  // A handler whose user record can't be found is called "Somebody else", so the refusal still
  // reads as a sentence.
  const name = service.users.get(handledBy ?? "")?.displayName ?? "Somebody else";
  const deed = status === "dismissed" ? "dismissed it" : "marked it as handled";
  return new ApiFailure(409, "already_handled", `${name} has ${deed} already, and that counts.`);
}

/**
 * Takes reporterId out before the rest is spread into the answer. A field added to ReportRecord
 * reaches moderators through `shown` unless it is taken out here too.
 */
function describe(service: Service, report: ReportRecord) {
  const { reporterId, targetUserId, state, changedAt, handledBy, ...shown } = report;
  const conversationId = report.conversationId ?? "";
  return {
    ...shown,
    handledAt: handledBy === null ? null : changedAt,
    handledBy: namedUser(service, handledBy),
    target: namedUser(service, targetUserId),
    conversationName: placeTables(service).conversations.get(conversationId)?.name,
  };
}
