/** What people's pages are told of a call. */
import { unlessRefused } from "../failure";
import { visibleConversation } from "../rights/access";
import type { Service } from "../service";
import { identityOf, mediaOf } from "./media";
import { type CallRecord, isKnownTo } from "./records";

export function describeCall(service: Service, call: CallRecord) {
  // createdOn, ringing and onlyFor stay out of what pages get. Whatever is left in shown goes to
  // them as it is, so a new field of CallRecord reaches pages too unless it is taken out here.
  const { participants, createdOn, ringing, onlyFor, ...shown } = call;
  // Without media the set is simply empty, and sharing becomes an empty list.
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
  // The fields of more are spread first, so they can add to the frame but never replace its t,
  // event or call.
  return { ...more, t: "call", event, call: describeCall(service, call) };
}

/** Whoever sees the conversation knows of its call, in communities also people who could join the channel. */
export function tellAll(service: Service, call: CallRecord, event: "updated" | "ended"): void {
  service.realtime.send(callFrame(service, call, event), ({ userId }) => isSeenBy(service, call, userId));
}

export function isSeenBy(service: Service, call: CallRecord, userId: string): boolean {
  const place = unlessRefused(() => visibleConversation(service, call.conversationId, userId));
  return place !== null && isKnownTo(call, userId);
}
