/** What people's pages are told of a call. */
import { memberIdsOf } from "../rights/access";
import type { Service } from "../service";
import { identityOf, mediaOf } from "./media";
import type { CallRecord } from "./records";

export function describeCall(service: Service, call: CallRecord) {
  const { participants, createdOn, ringing, onlyFor, ...shown } = call;
  const sharers = new Set(mediaOf(service)?.sharersIn(call.id));
  const sharing = participants.filter((participant) => sharers.has(identityOf(participant)));
  return {
    ...shown,
    participants: participants.map(({ userId, deviceId }) => ({ userId, deviceId })),
    sharing: sharing.map(({ userId }) => userId),
  };
}

type CallEvent = "ring" | "alerted" | "declined" | "dismissed" | "updated" | "ended" | "moderated";

export function callFrame(service: Service, call: CallRecord, event: CallEvent, more: object = {}) {
  return { ...more, t: "call", event, call: describeCall(service, call) };
}

/** Everybody in the conversation knows of its call. */
export function tellAll(service: Service, call: CallRecord, event: "updated" | "ended"): void {
  const userIds = call.onlyFor === null ? memberIdsOf(service, call.conversationId) : [call.onlyFor];
  service.realtime.sendToUsers(userIds, callFrame(service, call, event));
}
