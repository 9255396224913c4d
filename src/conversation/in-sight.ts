import { messageElementId } from "./message/message-row";

const FIRST_LINE_PX = 24;

/** In the timeline, or in the thread beside it, which shows some messages a second time. A long one is seen once it begins. */
export function isInSight(messageId: string): boolean {
  const rows = document.querySelectorAll(`#${CSS.escape(messageElementId(messageId))}`);
  return [...rows].some((row) => {
    const line = row.getBoundingClientRect().top + FIRST_LINE_PX;
    const log = row.closest("[role='log']")?.getBoundingClientRect();
    return log !== undefined && line > log.top && line < log.bottom;
  });
}
