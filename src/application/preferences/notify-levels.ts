/** How loudly a community calls, in the words of its own dialogs. */
import { NOTIFY_LEVELS, type NotifyLevel } from "../../../contract/conversations/workspace-prefs";

export const NOTIFY_LEVEL_LABELS: Readonly<Record<NotifyLevel, string>> = {
  all: "All messages",
  mentions: "Only mentions",
  none: "Nothing",
};

const NOTIFY_LEVEL_HINTS: Readonly<Record<NotifyLevel, string>> = {
  all: "Every new message notifies you",
  mentions: "Only @mentions of you, and @everyone unless you ignore it",
  none: "Nothing notifies you, except a mention of you by name",
};

export const NOTIFY_LEVEL_CHOICES = NOTIFY_LEVELS.map((id) => ({
  id,
  label: NOTIFY_LEVEL_LABELS[id],
  hint: NOTIFY_LEVEL_HINTS[id],
}));
