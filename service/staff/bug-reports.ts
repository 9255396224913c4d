/** What people report as broken, and what became of it. Who finds something that is confirmed gets a badge. */
import * as v from "valibot";
import { signedInAdministrator } from "../accounts/administrators";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import { announcePerson } from "../people/announce";
import { changeProfile, profileOf } from "../people/records";
import type { Routes } from "../router";
import { newId } from "../secrets";
import type { Service } from "../service";

const STATES = ["open", "confirmed", "fixed", "not_a_bug", "duplicate"] as const;

interface BugReportRecord {
  id: string;
  userId: string;
  summary: string;
  details: string;
  /** The path of the screen from which it was reported. */
  page: string | null;
  /** The app's version and the browser. */
  client: string;
  status: (typeof STATES)[number];
  staffNote: string | null;
  createdAt: number;
  updatedAt: number;
}

function reportTable({ store }: Service) {
  const reports = store.largeTable<BugReportRecord>("bug_reports");
  return { reports, reportsOf: reports.index("userId", "createdAt") };
}

const words = (least: number, most: number) =>
  v.pipe(v.string(), v.trim(), v.minLength(least), v.maxLength(most));
const reportBody = v.object({
  summary: words(4, 120),
  details: words(10, 4000),
  page: v.nullish(words(1, 200), null),
  client: words(0, 200),
});
const answerBody = v.object({ status: v.picklist(STATES), staffNote: v.nullish(words(1, 500), null) });

export function bugReportRoutes(service: Service): Routes {
  const { reports, reportsOf } = reportTable(service);
  return {
    "GET /v1/bug-reports": (call) => {
      const { user } = signedInUser(service, call);
      const own = reportsOf.list({ userId: user.id }, { descending: true, limit: 100 });
      return { reports: own.map(describe), bugHunter: profileOf(service, user.id).isBugHunter === true };
    },

    "POST /v1/bug-reports": async (call) => {
      const written = await call.json(reportBody);
      const { user } = signedInUser(service, call);
      const [last] = reportsOf.list({ userId: user.id }, { descending: true, limit: 1 });
      // The first answer may have been lost.
      if (last?.summary === written.summary && last.details === written.details)
        return { report: describe(last) };
      const createdAt = service.now();
      const made = { id: newId("bug"), userId: user.id, createdAt, updatedAt: createdAt };
      const report = reports.put({ ...written, ...made, status: "open", staffNote: null });
      return { report: describe(report) };
    },

    "PATCH /v1/admin/bug-reports/:report": async (call) => {
      const answer = await call.json(answerBody);
      signedInAdministrator(service, call);
      const report = reports.get(call.param("report"));
      if (!report) throw new ApiFailure(404, "not_found", "That report isn't there any more.");
      const { userId } = report;
      const isFound = answer.status === "confirmed" || answer.status === "fixed";
      const answered = service.store.together(() => {
        if (isFound) changeProfile(service, userId, { isBugHunter: true });
        return reports.update(report.id, { ...answer, updatedAt: service.now() });
      });
      if (isFound) announcePerson(service, userId);
      return { report: describe(answered) };
    },
  };
}

function describe(report: BugReportRecord) {
  const { id, summary, details, page, status, staffNote, createdAt, updatedAt } = report;
  return { id, summary, details, page, status, staffNote, createdAt, updatedAt };
}

/** For an account that ends. */
export function forgetBugReports(service: Service, userId: string): void {
  reportTable(service).reportsOf.removeAll({ userId });
}
