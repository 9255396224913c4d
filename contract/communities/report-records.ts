/** Reports of people and messages, as moderators get them. */
import * as v from "valibot";
import { lenient, orNull, record, shownName, shownWords } from "../reading/record";

/** Lengths are in UTF-16 units; `before` counts the messages that come along with the reported one. */
export const REPORT_LIMITS = {
  note: 500,
  text: 4000,
  files: 10,
  fileName: 200,
  digest: 128,
  before: 5,
  textBefore: 2000,
} as const;

/** The service never held these words: whoever reported says that they were written. */
const claimed = v.optional(v.boolean());

const ReportContent = record({
  text: orNull(v.string()),
  sentAt: v.number(),
  attachments: orNull(
    v.array(record({ name: shownName, size: orNull(v.number()), sha256: orNull(v.string()) })),
  ),
  claimed,
  context: orNull(
    v.array(record({ senderUserId: v.string(), text: shownWords, sentAt: v.number(), claimed })),
  ),
});
export type ReportContent = v.InferOutput<typeof ReportContent>;

const person = orNull(record({ id: v.string(), username: shownName, displayName: shownName }));

export const ReportRecord = record({
  id: v.string(),
  orgId: orNull(v.string()),
  reason: v.string(),
  note: orNull(shownWords),
  /** "open", "actioned" or "dismissed". */
  status: v.string(),
  createdAt: v.number(),
  handledAt: orNull(v.number()),
  handledBy: person,
  target: person,
  handledNote: orNull(v.string()),
  conversationId: orNull(v.string()),
  conversationName: orNull(v.string()),
  messageId: orNull(v.string()),
  content: lenient(orNull(ReportContent), null),
});
export type ReportRecord = v.InferOutput<typeof ReportRecord>;
