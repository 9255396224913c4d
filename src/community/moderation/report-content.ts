/** What moderators see of a reported message: its words, the names of its files, and what was said just before. */

import type { ReportContent } from "../../../contract/communities/report-records";
import { cutText } from "../../../contract/text/cutting";
import type { LocalMessage } from "../../application/messages/local-message";

export const MOST_BEFORE = 5;
const LONGEST_TEXT = 4000;
const LONGEST_CONTEXT_TEXT = 2000;
const MOST_FILES = 10;
const LONGEST_NAME = 200;
const LONGEST_DIGEST = 128;

type Said = Pick<LocalMessage, "kind" | "senderUserId" | "text" | "serverTs" | "sortTs" | "attachments">;

const sentAtOf = ({ serverTs, sortTs }: Said) => serverTs ?? sortTs;

/** `earlier` are the messages before it as the user knows them, oldest first. */
export function buildReportContent(message: Said, earlier: readonly Said[]): ReportContent {
  const files = message.attachments.slice(0, MOST_FILES).map(({ name, size, sha256 }) => ({
    name: cutText(name, LONGEST_NAME),
    size: size ?? null,
    sha256: sha256?.slice(0, LONGEST_DIGEST) ?? null,
  }));
  const context = earlier
    .filter(({ kind }) => kind === "text")
    .slice(-MOST_BEFORE)
    .filter(({ text }) => text.trim() !== "")
    .map((said) => ({
      senderUserId: said.senderUserId,
      text: cutText(said.text, LONGEST_CONTEXT_TEXT),
      sentAt: sentAtOf(said),
    }));
  return {
    text: cutText(message.text, LONGEST_TEXT) || null,
    sentAt: sentAtOf(message),
    attachments: files.length > 0 ? files : null,
    context: context.length > 0 ? context : null,
  };
}
