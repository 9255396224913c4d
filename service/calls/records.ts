/** Calls as the service keeps them: the few that live are all in memory, the ended ones are read by conversation. */
import type { ConversationRecord } from "../rights/records";
import type { Service } from "../service";

export interface CallRecord {
  id: string;
  conversationId: string;
  conversationType: ConversationRecord["type"];
  /** Voice rooms don't ring, and anybody with the key lets others in. */
  voiceRoom: boolean;
  createdBy: string;
  /** The device that made the key. */
  createdOn: string;
  video: boolean;
  state: "RINGING" | "ACTIVE" | "ENDED";
  createdAt: number;
  /** When a device of somebody else began to ring. */
  alertedAt: number | null;
  answeredAt: number | null;
  endedAt: number | null;
  endReason: string | null;
  participants: readonly CallParticipant[];
  /** How long those who have left were there. */
  attended: readonly { userId: string; seconds: number }[];
  /** Those who ask to speak, the first first. */
  hands: readonly string[];
  /** Whose devices ring. */
  ringing: readonly string[];
  /** The one person who knows of it: somebody who is blocked calls nobody, and isn't told. */
  onlyFor: string | null;
}

export interface CallParticipant {
  userId: string;
  deviceId: string;
  joinedAt: number;
  /** Since when the device has no connection to the media server. */
  absentSince: number | null;
}

export function callTables({ store }: Pick<Service, "store">) {
  const past = store.largeTable<CallRecord>("calls");
  return {
    live: store.table<CallRecord>("live-calls"),
    past,
    pastIn: past.index("conversationId", "createdAt"),
  };
}

export function liveCallIn(service: Service, conversationId: string): CallRecord | undefined {
  return callTables(service).live.find((call) => call.conversationId === conversationId);
}

const MOST_NAMED = 12;

/** The call that goes on in a conversation, as its description names it. */
export function describeActiveCall(service: Service, conversationId: string, viewerId: string) {
  const call = liveCallIn(service, conversationId);
  if (!call || !isKnownTo(call, viewerId)) return null;
  const { id, video, state, createdAt, participants } = call;
  const participantIds = [...new Set(participants.map(({ userId }) => userId))].slice(0, MOST_NAMED);
  return { id, video, state, startedAt: createdAt, participantIds };
}

export function isKnownTo({ onlyFor }: CallRecord, userId: string): boolean {
  return onlyFor === null || onlyFor === userId;
}
