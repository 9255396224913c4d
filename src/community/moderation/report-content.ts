/** What moderators see of a reported message: its words, the names of its files, and what was said just before. */
import { REPORT_LIMITS, type ReportContent } from "../../../contract/communities/report-records";
import { cutText } from "../../../contract/text/cutting";
import type { LocalMessage } from "../../application/messages/local-message";

type Said = Pick<LocalMessage, "kind" | "senderUserId" | "text" | "sortTs" | "attachments">;

/** `earlier` are the messages before it as the user knows them, oldest first. */
export function buildReportContent(message: Said, earlier: readonly Said[]): ReportContent {
  const files = message.attachments.slice(0, REPORT_LIMITS.files).map(({ name, size, sha256 }) => ({
    name: cutText(name, REPORT_LIMITS.fileName),
    size: size ?? null,
    sha256: sha256?.slice(0, REPORT_LIMITS.digest) ?? null,
  }));
  const context = earlier
    .filter(({ kind }) => kind === "text")
    .slice(-REPORT_LIMITS.before)
    .filter(({ text }) => text.trim() !== "")
    .map((said) => ({
      senderUserId: said.senderUserId,
      text: cutText(said.text, REPORT_LIMITS.textBefore),
      sentAt: said.sortTs,
    }));
  return {
    text: cutText(message.text, REPORT_LIMITS.text) || null,
    sentAt: message.sortTs,
    attachments: files.length > 0 ? files : null,
    context: context.length > 0 ? context : null,
  };
}
