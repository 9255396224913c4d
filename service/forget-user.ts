/** What goes with a user whose account ends. Messages stay with those who got them. */
import { leaveEverything } from "./communities/account-places";
import { forgetHistory } from "./history/history-records";
import { forgetPerson } from "./people/area";
import type { PreferencesRecord } from "./preferences";
import { reminderTables } from "./reminders/reminder-records";
import type { Service } from "./service";

export function forgetUser(service: Service, userId: string): void {
  leaveEverything(service, userId);
  forgetPerson(service, userId);
  const preferences = service.store.table<PreferencesRecord>("preferences");
  preferences.removeWhere((record) => record.userId === userId);
  reminderTables(service).remindersOf.removeAll({ userId });
  forgetHistory(service, userId);
  service.users.remove(userId);
}
