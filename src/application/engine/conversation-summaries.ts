/** What this device remembers of each conversation beside the service's own record. */

export interface ConversationSummary {
  /** The conversation's. */
  id: string;
  unread: number;
  mentions: number;
  lastMessageId: string | null;
  lastPreview: string | null;
  /** "You" for the user's own messages. */
  lastSenderName: string | null;
  lastActivityAt: number;
  /** The server time up to which the user has read. */
  readUpTo: number;
  draft: string;
  archivedAt?: number | null;
}
