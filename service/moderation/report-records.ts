/** Reports as the service keeps them, and how long. */
import * as v from "valibot";
import { REPORT_LIMITS, type ReportContent } from "../../contract/communities/report-records";
import { DAY_MS } from "../../contract/time/durations";
import type { Service } from "../service";

const KEPT_MS = 90 * DAY_MS;

const optionalText = (longest: number) => v.nullish(v.pipe(v.string(), v.maxLength(longest)), null);
const moment = v.pipe(v.number(), v.finite());

/** What the reporter shows of a message. */
export const toldContent = v.object({
  text: optionalText(REPORT_LIMITS.text),
  sentAt: moment,
  attachments: v.nullish(
    v.pipe(
      v.array(
        v.object({
          name: v.pipe(v.string(), v.maxLength(REPORT_LIMITS.fileName)),
          size: v.nullish(v.pipe(v.number(), v.safeInteger(), v.minValue(0)), null),
          sha256: optionalText(REPORT_LIMITS.digest),
        }),
      ),
      v.maxLength(REPORT_LIMITS.files),
    ),
    null,
  ),
  context: v.nullish(
    v.pipe(
      v.array(
        v.object({
          senderUserId: v.string(),
          text: v.pipe(v.string(), v.maxLength(REPORT_LIMITS.textBefore)),
          sentAt: moment,
        }),
      ),
      v.maxLength(REPORT_LIMITS.before),
    ),
    null,
  ),
});
export type ToldContent = v.InferOutput<typeof toldContent>;

export interface ReportRecord {
  id: string;
  /** The community whose moderators handle it; null for the service's own team. */
  orgId: string | null;
  /** Told to nobody. */
  reporterId: string;
  targetUserId: string;
  reason: string;
  note: string | null;
  conversationId: string | null;
  messageId: string | null;
  content: ReportContent | null;
  state: "open" | "closed";
  status: "open" | "actioned" | "dismissed";
  createdAt: number;
  /** When it was last handled; its own time until then. */
  changedAt: number;
  handledBy: string | null;
  handledNote: string | null;
}

export function reportTable({ store }: Pick<Service, "store">) {
  const reports = store.largeTable<ReportRecord>("reports");
  return {
    reports,
    reportsIn: reports.index("orgId", "state", "changedAt"),
    reportsByAge: reports.index("state", "changedAt"),
    reportsBy: reports.index("reporterId", "targetUserId"),
    reportsAbout: reports.index("targetUserId"),
  };
}

export function forgetOldReports(service: Service): void {
  const before = { changedAt: service.now() - KEPT_MS };
  reportTable(service).reportsByAge.removeAll({ state: "closed" }, { before });
}

/** For an account that ends. What it has reported about others stays. */
export function forgetReportsAbout(service: Service, userId: string): void {
  reportTable(service).reportsAbout.removeAll({ targetUserId: userId });
}

/** For a community that ends. */
export function forgetReportsIn(service: Service, orgId: string): void {
  reportTable(service).reportsIn.removeAll({ orgId });
}
