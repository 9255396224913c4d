/** Taking reports, and bringing them to those who handle them: a community's moderators, or the service's own team. */
import * as v from "valibot";
import { REPORT_LIMITS, type ReportContent } from "../../contract/communities/report-records";
import { cutText } from "../../contract/text/cutting";
import { signedInUser } from "../accounts/sessions";
import { messageGone } from "../conversations/messages/message-gone";
import { listSeen, seenMessage, type Viewer, viewerOf } from "../conversations/messages/seen-messages";
import type { MessageRecord } from "../conversations/records";
import { conversationTables } from "../conversations/tables";
import { ApiFailure } from "../failure";
import { memberAccess } from "../rights/access";
import { standingIn } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import { newId } from "../secrets";
import type { Service } from "../service";
import { type ReportRecord, reportTable, type ToldContent, toldContent } from "./report-records";
import { noteOf } from "./subject";
import { tellModerators } from "./telling";

/** Nobody delivers mail here: whoever runs the service sees it where it was started. */
const TEAM = "safety@vantro.example";

/**
 * Spread into both kinds of report, so a reason or limit changed here holds for both.
 */
const about = {
  targetUserId: v.string(),
  reason: v.picklist(["spam", "harassment", "harmful", "private_info", "illegal", "other"]),
  note: noteOf(REPORT_LIMITS.note),
};
/**
 * Not strict: unknown fields are dropped, so an orgId sent along has no effect. The community
 * comes from the conversation instead.
 */
const messageReport = v.object({
  ...about,
  conversationId: v.string(),
  messageId: v.string(),
  content: toldContent,
});
/** Strict, so that a report of a message in which something is wrong doesn't pass for one. */
const personReport = v.strictObject({ ...about, orgId: v.nullish(v.string(), null) });
/**
 * The message form is tried first. If its content is wrong, the person form refuses the leftover
 * conversationId and messageId, and the whole body fails.
 */
const reportBody = v.union([messageReport, personReport]);
type MessageReport = v.InferOutput<typeof messageReport>;
type PersonReport = v.InferOutput<typeof personReport>;

/**
 * The part of a record in which the two kinds of report differ; ofMessage and ofPerson each fill
 * all of it.
 */
type Subject = Pick<ReportRecord, "orgId" | "conversationId" | "messageId" | "content">;

export function reportingRoutes(service: Service): Routes {
  return {
    "POST /v1/reports": async (call) => {
      const body = await call.json(reportBody);
      const { user } = signedInUser(service, call);
      const { targetUserId, reason, note } = body;
      if (targetUserId === user.id)
        throw new ApiFailure(400, "invalid_request", "You can't report yourself.");
      if (!service.users.get(targetUserId)) {
        throw new ApiFailure(404, "not_found", "That person isn't here any more.");
      }
      // The field tells the two kinds apart reliably, because the strict person form can't carry a
      // messageId.
      const subject =
        "messageId" in body ? ofMessage(service, user.id, body) : ofPerson(service, user.id, body);
      const known = earlierReport(service, user.id, targetUserId, subject);
      // A repeated report stores nothing and alerts nobody again; the reporter gets the first
      // one's receipt, with its present status.
      if (known) return { report: { ...receiptOf(known), repeated: true } };
      const now = service.now();
      const report = reportTable(service).reports.put({
        ...subject,
        id: newId("rep"),
        reporterId: user.id,
        targetUserId,
        reason,
        note,
        state: "open",
        status: "open",
        createdAt: now,
        changedAt: now,
        handledBy: null,
        handledNote: null,
      });
      // Comes after the record is stored, so that moderators who look at once find it.
      deliver(service, report);
      return { report: receiptOf(report) };
    },
  };
}

/** Only what is illegal goes past the moderators of the channel in which it was said. */
function ofMessage(service: Service, userId: string, report: MessageReport): Subject {
  const access = memberAccess(service, report.conversationId, userId);
  const viewer = viewerOf(service, access);
  const message = seenMessage(service, viewer, report.messageId);
  // Covers a message that doesn't exist, one the reporter can't see and one written by somebody
  // other than the reported person. All get the same failure, so a reporter can't pin one person's
  // words on another.
  if (message?.senderUserId !== report.targetUserId) {
    throw messageGone();
  }
  const { id: conversationId, type, orgId } = access.conversation;
  // A channel message reported as spam goes to its community; the same message reported as
  // illegal, or one from a direct conversation, gets null and goes to the service's team.
  return {
    orgId: type === "CHANNEL" && report.reason !== "illegal" ? orgId : null,
    conversationId,
    messageId: report.messageId,
    content: said(service, viewer, message, report.content),
  };
}

/**
 * Nobody puts words into another's mouth. Of a deleted message the reporter alone knows what it said, and one from before
 * the service kept them is there by their word alone: moderators are told so.
 */
function said(service: Service, viewer: Viewer, message: MessageRecord, told: ToldContent): ReportContent {
  const { text = "", attachments = [] } = message.payload;
  const files = attachments
    .slice(0, REPORT_LIMITS.files)
    .map(({ name, size, sha256 }) => ({ name: cutText(name, REPORT_LIMITS.fileName), size, sha256 }));
  // Built from the stored message and cut to the report's limits. Empty text and an empty list of
  // files become null.
  const own = {
    text: cutText(text, REPORT_LIMITS.text) || null,
    attachments: files.length > 0 ? files : null,
  };
  // Earlier messages without text are skipped after the fetch, so the context may be shorter than
  // its limit.
  const context = before(service, viewer, message).flatMap((earlier) => {
    const { senderUserId, payload } = earlier;
    if (!payload.text?.trim()) return [];
    const text = cutText(payload.text, REPORT_LIMITS.textBefore);
    return [{ senderUserId, text, sentAt: earlier.serverTs, ...claimOf(earlier) }];
  });
  // The order of the spreads matters. The reporter's version is used only for a deleted message,
  // and even then the time and the context are overwritten with the service's own. For any other
  // message what the reporter sent is ignored.
  return {
    ...(message.deleted ? told : own),
    ...claimOf(message),
    sentAt: message.serverTs,
    context: context.length > 0 ? context : null,
  };
}

function claimOf({ deleted, importedBy }: MessageRecord) {
  // Gives false for an ordinary message, and spreading false adds nothing, so the claimed field is
  // then missing rather than false.
  return (deleted || importedBy !== null) && { claimed: true };
}

/**
 * Reads backwards from the message to get the nearest ones, then turns them round so that the
 * oldest comes first. With a limit of 3 and the ninth message reported, it fetches 8, 7, 6 and
 * returns 6, 7, 8.
 */
function before(service: Service, viewer: Viewer, message: MessageRecord): MessageRecord[] {
  const { history } = conversationTables(service);
  const { conversationId } = viewer;
  const range = { before: message, limit: REPORT_LIMITS.before, descending: true };
  return listSeen(viewer, range, (onlyFor, rest) =>
    history.list({ conversationId, onlyFor }, rest),
  ).reverse();
}

function ofPerson(service: Service, userId: string, { orgId, reason }: PersonReport): Subject {
  // Called only for its refusal of people who don't belong to the community; the standing itself
  // isn't needed. It runs for illegal things too, although those don't go to the community.
  if (orgId !== null) standingIn(service, orgId, userId);
  const isForCommunity = reason !== "illegal";
  return { orgId: isForCommunity ? orgId : null, conversationId: null, messageId: null, content: null };
}

/** Whoever reports a person again may have seen something new; the same message stays the same. */
function earlierReport(
  service: Service,
  reporterId: string,
  targetUserId: string,
  { messageId, orgId }: Subject,
): ReportRecord | undefined {
  if (messageId === null) return undefined;
  // The orgId is compared as well, so a message reported as spam and later as illegal makes a
  // second report, which goes to the service's team. Only reports by the same person count as
  // repeated.
  return reportTable(service)
    .reportsBy.list({ reporterId, targetUserId })
    .find((report) => report.messageId === messageId && report.orgId === orgId);
}

function receiptOf({ id, status, orgId }: ReportRecord) {
  // Tells the reporter who will handle it, without the community's id.
  return { id, status, to: orgId === null ? "vantro" : "community" };
}

function deliver(service: Service, { id, orgId, reason }: ReportRecord): void {
  const org = orgId === null ? undefined : orgTables(service).orgs.get(orgId);
  // A report whose community can't be found goes to the service's team too, so it isn't left
  // without anybody to handle it.
  if (org) tellModerators(service, org, "reports.view", "org.reports");
  else service.mails.send({ to: TEAM, subject: `Report ${id} (${reason}) waits for you`, code: null });
}
