/** Reminders, which go off when they are due. */
import type { Area } from "../service";
import { fireDue } from "./reminder-clock";
import { reminderTables } from "./reminder-records";
import { reminderRoutes } from "./reminders";

export const reminderArea: Area = {
  routes: [reminderRoutes],
  features: ["reminders"],
  forgetUser: (service, userId) => reminderTables(service).remindersOf.removeAll({ userId }),
  everySecond: fireDue,
};
