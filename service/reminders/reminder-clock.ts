/** Lets reminders go off. */
import type { Service } from "../service";
import { changeReminder, following, reminderTables } from "./reminder-records";

export function fireDue(service: Service): void {
  const now = service.now();
  const due = reminderTables(service).waiting.list({ isWaiting: true }, { before: { dueAt: now + 1 } });
  if (due.length === 0) return;
  service.store.together(() => {
    for (const record of due) {
      // Counting from now, not from the old dueAt, makes several missed times go off once. A
      // reminder without a repeat keeps its dueAt, so changeReminder no longer has it waiting.
      changeReminder(service, record, { state: "fired", firedAt: now, dueAt: following(record, now) });
    }
  });
  service.realtime.sendToUsers(
    due.map(({ userId }) => userId),
    { t: "reminder.due" },
  );
}
