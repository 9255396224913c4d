import { messageElementId } from "../message/message-row";

/** In the timeline, or beside it. */
export function isInSight(messageId: string): boolean {
  const row = document.getElementById(messageElementId(messageId));
  const log = row?.closest("[role='log']");
  if (!row || !log) return false;
  const [said, shown] = [row.getBoundingClientRect(), log.getBoundingClientRect()];
  return said.bottom > shown.top && said.top < shown.bottom;
}
