/** A message as this device keeps and shows it. Records are replaced, never changed in place. */
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import type { CallOutcome } from "./call-outcome";
import type { RichContent } from "./rich-content";

export const MESSAGE_STATUSES = [
  "SENDING",
  "SENT",
  "DELIVERED",
  "READ",
  "FAILED",
  /** Somebody else's message. */
  "RECEIVED",
  /** Waits until the user has accepted a changed security key. */
  "HELD",
] as const;
export type MessageStatus = (typeof MESSAGE_STATUSES)[number];

export interface LocalMessage {
  id: string;
  conversationId: string;
  senderUserId: string;
  /** Empty when unknown. */
  senderDeviceId: string;
  /** Sent by this account, from this or another of its devices. */
  outgoing: boolean;
  kind: "text" | "call" | "undecryptable";
  text: string;
  replyToId: string | null;
  threadRootId: string | null;
  mentions: string[];
  mentionAll: boolean;
  attachments: AttachmentRef[];
  /** The sender's clock. */
  sentAt: number;
  /** Null until the service has accepted the message. */
  serverTs: number | null;
  sortTs: number;
  status: MessageStatus;
  /** Why it failed, is held or can't be read. */
  errorText: string | null;
  editedAt: number | null;
  deleted: boolean;
  pinned: boolean;
  /** The ids of the users behind each emoji; never an empty list. */
  reactions: Record<string, string[]>;
  readBy: string[];
  deliveredTo: string[];
  call: { callId: string; video: boolean; info?: CallOutcome } | null;
  rich: RichContent | null;
  forwarded: boolean;
  /** It was sealed for the devices of its receivers. */
  sealed?: boolean;
}

/** The service has no copy of calls, of what couldn't be sent, and of what was sealed. */
export function isKeptByService({ kind, serverTs, sealed }: LocalMessage): boolean {
  return kind !== "call" && serverTs !== null && !sealed;
}

/** What a message says of itself before anybody has done anything with it. */
export function untouched() {
  return {
    errorText: null,
    editedAt: null,
    deleted: false,
    pinned: false,
    reactions: {},
    readBy: [],
    deliveredTo: [],
    call: null,
  } satisfies Partial<LocalMessage>;
}

type Place = Pick<LocalMessage, "sortTs" | "id">;

/** The order of messages everywhere, oldest first. */
export function compareMessages(one: Place, other: Place): number {
  if (one.sortTs !== other.sortTs) return one.sortTs - other.sortTs;
  if (one.id === other.id) return 0;
  return one.id < other.id ? -1 : 1;
}
