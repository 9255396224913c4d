import type { Engine } from "../engine/engine";
import { findMessage } from "../history/backup-copies";
import { messagePreviewText } from "../messages/message-preview";
import type { ReminderContent } from "./reminders";

/** What it is about: of a saved message its own words, where this device has them. */
export async function reminderSubject(
  engine: Engine,
  { title, source, ref }: ReminderContent,
): Promise<string> {
  if (source !== "later" || !ref?.messageId) return title;
  const message = await findMessage(engine, ref.messageId);
  return (message && !message.deleted && messagePreviewText(message)) || title;
}
