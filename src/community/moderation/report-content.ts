/** What moderators see of a reported message: its words, the names of its files, and what was said just before. */
import type { LocalMessage } from "../../application/messages/local-message";
import type { ReportContent } from "./reports-api";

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
    name: name.slice(0, LONGEST_NAME),
    size: size ?? null,
    sha256: sha256?.slice(0, LONGEST_DIGEST) ?? null,
  }));
  const context = earlier
    .filter(({ kind }) => kind === "text")
    .slice(-MOST_BEFORE)
    .filter(({ text }) => text.trim() !== "")
    .map((said) => ({
      senderUserId: said.senderUserId,
      text: said.text.slice(0, LONGEST_CONTEXT_TEXT),
      sentAt: sentAtOf(said),
    }));
  return {
    text: message.text.slice(0, LONGEST_TEXT) || null,
    sentAt: sentAtOf(message),
    attachments: files.length > 0 ? files : null,
    context: context.length > 0 ? context : null,
  };
}
