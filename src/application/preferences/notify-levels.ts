/** How loudly a community calls, in the words of its own dialogs. */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { NOTIFY_LEVELS, type NotifyLevel } from "../../../contract/conversations/workspace-prefs";

/** Between two people, every message is for the other. */
export function levelsFor(
  { type }: Pick<Conversation, "type">,
  current: NotifyLevel,
): readonly NotifyLevel[] {
  return NOTIFY_LEVELS.filter((level) => type !== "DM" || level !== "mentions" || level === current);
}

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
