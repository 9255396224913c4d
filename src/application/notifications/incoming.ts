/** Decides whether a new message is worth a notice, and in which words. */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { effectiveNotifyLevel, notifiesAtLevel } from "../../../contract/conversations/notify-rules";
import type { Engine } from "../engine/engine";
import { threadOf } from "../engine/reading/thread-calls";
import { sectionOf } from "../lists/conversation-lists";
import type { LocalMessage } from "../messages/local-message";
import { messagePreviewText } from "../messages/message-preview";
import { senderNameOf } from "../messages/sender-name";
import { workspaceIdFor } from "../preferences/arrangement";
import { getPreferences } from "../preferences/prefs";
import { areNoticesPaused, showMessageNotice } from "./notices";

/** "me" when the user is named, "all" when everybody is. */
type Mention = "me" | "all" | null;

export function notifyIncoming(
  engine: Engine,
  message: LocalMessage,
  conversation: Conversation | null,
  mention: Mention,
): void {
  if (areNoticesPaused(engine)) return;
  if (conversation && !isWorthNotice(engine, conversation, mention)) return;
  const sender = senderNameOf(message, engine.state.get().users) ?? "Someone";
  const place = conversation ? placeName(conversation, sender) : sender;
  const preview = messagePreviewText(message);
  showMessageNotice(
    mention ? `${place} · mentioned you` : place,
    conversation?.type === "DM" ? preview : `${sender}: ${preview}`,
    {
      section: sectionOf(conversation),
      conversationId: message.conversationId,
      threadRoot: threadOf(engine, message),
      messageId: mention ? message.id : undefined,
    },
    engine.store.name,
  );
}

function isWorthNotice({ state }: Engine, conversation: Conversation, mention: Mention): boolean {
  const { nav } = state.get();
  if (conversation.request?.incoming) return false;
  const prefs = nav[workspaceIdFor(conversation)];
  const level = effectiveNotifyLevel(prefs, conversation.id, conversation.categoryId);
  if (!notifiesAtLevel(level, mention)) return false;
  return conversation.type === "DM" || mention !== null || getPreferences().groupNotifications;
}

function placeName({ type, name }: Conversation, sender: string): string {
  if (type === "CHANNEL") return `#${name ?? "channel"}`;
  return type === "GROUP" ? (name ?? sender) : sender;
}
