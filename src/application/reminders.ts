/** The user's timed notes. The service knows when they are due, but not what they say. */

export const REMINDER_RECURRENCES = ["daily", "weekdays", "weekly", "monthly"] as const;
export type ReminderRecurrence = (typeof REMINDER_RECURRENCES)[number];

/** The sealed part. */
export interface ReminderContent {
  v: number;
  title: string;
  note: string | null;
  /** What the note is about; the kind "message" names a message. */
  ref: { kind: string; conversationId: string | null; messageId: string | null } | null;
  /** "personal", or "later" for one that stands for a saved message. */
  source: string;
}

export interface ReminderItem {
  id: string;
  /** Null when this device can't open it. */
  content: ReminderContent | null;
  dueAt: number;
  timeZone: string;
  recurrence: ReminderRecurrence | null;
  state: "scheduled" | "fired" | "done" | "dismissed";
  firedAt: number | null;
  deliveryFailed: boolean;
  rev: number;
  completedAt: number | null;
}

export interface RemindersView {
  /** The service keeps reminders. */
  available: boolean;
  /** This device lacks the key that opens them. */
  locked: boolean;
  items: readonly ReminderItem[];
}
