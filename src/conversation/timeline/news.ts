import type { LocalMessage, MessageStatus } from "../../application/messages/local-message";
import { commonStart } from "./common-start";
import { type TimelineRow, timeOf } from "./timeline-rows";

/** Of two messages that are sent at once, the later one may come first. */
const OVERTAKEN_MS = 5000;
const PROBLEMS: readonly MessageStatus[] = ["FAILED", "HELD"];

/**
 * The answered function says what there is to tell since it was last asked: messages that have come, can be read at last, or
 * don't go out. Nothing else that changes is news, nor are older pages. What comes after rows that weren't `current` was said
 * before anybody listened.
 */
export function createNews(): (rows: readonly TimelineRow[], current: boolean) => LocalMessage[] {
  let last: readonly TimelineRow[] = [];
  let wasCurrent = false;
  let newest = 0;
  return (rows, current) => {
    const same = commonStart(last, rows);
    const before = new Map(last.slice(same).map(({ message }) => [message.id, message]));
    const changed = rows.slice(same).map(({ message }) => message);
    const isNews = (message: LocalMessage) => {
      const known = before.get(message.id);
      return known ? saysMore(known, message) : timeOf(message) > newest - OVERTAKEN_MS;
    };
    const news = wasCurrent ? changed.filter(isNews) : [];
    newest = changed.reduce((latest, { serverTs }) => Math.max(latest, serverTs ?? 0), newest);
    last = rows;
    wasCurrent = current;
    return news;
  };
}

function saysMore(known: LocalMessage, { kind, status }: LocalMessage): boolean {
  return known.kind !== kind || (known.status !== status && PROBLEMS.includes(status));
}
