import { messageElementId } from "../message/message-row";

const FIRST_LINE_PX = 24;

/** In the timeline, or beside it. A long message is seen by whoever sees how it begins. */
export function isInSight(messageId: string): boolean {
  const row = document.getElementById(messageElementId(messageId));
  const log = row?.closest("[role='log']");
  if (!row || !log) return false;
  const line = row.getBoundingClientRect().top + FIRST_LINE_PX;
  const { top, bottom } = log.getBoundingClientRect();
  return line > top && line < bottom;
}
