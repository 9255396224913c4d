/** Reminders, which go off when they are due. */
import type { Area } from "../service";
import { fireDue } from "./reminder-clock";
import { forgetReminders } from "./reminder-records";
import { reminderRoutes } from "./reminders";

export const reminderArea: Area = {
  routes: [reminderRoutes],
  features: ["reminders"],
  forgetUser: forgetReminders,
  // Nobody could read what they are about.
  beginAfresh: forgetReminders,
  everySecond: fireDue,
};
