/**
 * Lets reminders go off. While nobody is connected there is nobody to tell, so the clock rests: who comes back first
 * sets off what has become due.
 */
import type { Service } from "../service";
import { changeReminder, following, reminderTables } from "./reminder-records";

const TICK_MS = 1000;

export function runReminderClock(service: Service): void {
  const { realtime } = service;
  let connections = 0;
  let ticking: ReturnType<typeof setInterval> | undefined;
  realtime.onOnline(() => {
    connections += 1;
    ticking ??= setInterval(() => fireDue(service), TICK_MS);
    fireDue(service);
  });
  realtime.onOffline(() => {
    connections -= 1;
    if (connections > 0) return;
    clearInterval(ticking);
    ticking = undefined;
  });
}

function fireDue(service: Service): void {
  const now = service.now();
  const due = reminderTables(service).waiting.list({ isWaiting: true }, { before: { dueAt: now + 1 } });
  if (due.length === 0) return;
  service.store.together(() => {
    for (const record of due) {
      changeReminder(service, record, { state: "fired", firedAt: now, dueAt: following(record, now) });
    }
  });
  service.realtime.sendToUsers(
    due.map(({ userId }) => userId),
    { t: "reminder.due" },
  );
}
