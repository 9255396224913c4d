/** Reports of people and messages: what they carry, to whom they go, and what moderators do with them. */
import * as v from "valibot";
import { type ReportContent, ReportRecord } from "../../../contract/communities/report-records";
import { integer, record } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";

export const REPORT_REASONS = [
  { reason: "spam", label: "Spam" },
  { reason: "harassment", label: "Harassment or bullying" },
  { reason: "harmful", label: "Violence or harmful misinformation" },
  { reason: "private_info", label: "Sharing private information" },
  { reason: "illegal", label: "Illegal content" },
  { reason: "other", label: "Something else" },
] as const;
export type ReportReason = (typeof REPORT_REASONS)[number]["reason"];

/**
 * Moderators keep order in their channels, and among people whom somebody brings to them. What is illegal isn't theirs to
 * settle.
 */
export function reportGoesToCommunity(
  reason: ReportReason,
  /** Of the conversation in which the message stands; null for the report of a person. */
  conversationType: string | null,
  isCommunityChosen: boolean,
): boolean {
  if (reason === "illegal") return false;
  return conversationType === null ? isCommunityChosen : conversationType === "CHANNEL";
}

const ReportReceipt = record({
  id: v.string(),
  status: v.string(),
  to: v.picklist(["community", "vantro"]),
  /** It was reported before. */
  repeated: v.optional(v.boolean(), false),
});
export type ReportReceipt = v.InferOutput<typeof ReportReceipt>;

export interface NewReport {
  targetUserId: string;
  reason: ReportReason;
  note: string;
  /** For a message. */
  conversationId?: string;
  messageId?: string;
  content?: ReportContent;
  /** For a person, when a community's moderators are to know. */
  orgId?: string;
}

const ReceiptAnswer = record({ report: ReportReceipt });
const ReportAnswer = record({ report: ReportRecord });
const ReportsAnswer = record({
  reports: v.array(ReportRecord),
  /** How many are open, whichever were asked for. */
  open: v.optional(integer, 0),
});

export async function sendReport({ api }: ApiOwner, { note, ...report }: NewReport): Promise<ReportReceipt> {
  const body = { ...report, ...(note.trim() && { note: note.trim() }) };
  return (await api.json("POST", "/v1/reports", ReceiptAnswer, { body })).report;
}

export type ReportsKind = "open" | "closed";

export function fetchReports(
  { api }: ApiOwner,
  orgId: string,
  status: ReportsKind,
): Promise<v.InferOutput<typeof ReportsAnswer>> {
  return api.json("GET", path`/v1/orgs/${orgId}/reports?status=${status}`, ReportsAnswer);
}

export async function handleReport(
  { api }: ApiOwner,
  reportId: string,
  status: "open" | "actioned" | "dismissed",
  note: string,
): Promise<ReportRecord> {
  const body = { status, ...(note.trim() && { note: note.trim() }) };
  return (await api.json("PATCH", path`/v1/reports/${reportId}`, ReportAnswer, { body })).report;
}
