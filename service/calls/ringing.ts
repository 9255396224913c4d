/** Ringing: whom a call reaches, what they answer, and when it stops. */
import * as v from "valibot";
import { mayMeet, mayReach } from "../people/reach";
import { memberIdsOf, membershipOf } from "../rights/access";
import { otherInDirect } from "../rights/direct";
import type { ConversationRecord } from "../rights/records";
import { placeTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { callerOf } from "./caller";
import { changeCall, endCall } from "./keeping";
import { type CallRecord, callTables } from "./records";
import { callFrame, isSeenBy } from "./telling";

const RINGS_FOR_MS = 45_000;

const declineBody = v.object({ reason: v.optional(v.picklist(["declined", "busy"]), "declined") });

export function ringingRoutes(service: Service): Routes {
  const { live } = callTables(service);
  const ringingFor = (id: string, userId: string) => {
    const call = live.get(id);
    return call?.ringing.includes(userId) ? call : undefined;
  };
  return {
    "POST /v1/calls/:call/alerted": (request) => {
      const { userId } = callerOf(service, request);
      const call = ringingFor(request.param("call"), userId);
      if (!call || call.alertedAt !== null) return { ok: true };
      const alerted = live.put({ ...call, alertedAt: service.now() });
      service.realtime.sendToUsers([call.createdBy], callFrame(service, alerted, "alerted"));
      return { ok: true };
    },

    "POST /v1/calls/:call/decline": async (request) => {
      const { reason } = await request.json(declineBody);
      const { userId, deviceId } = callerOf(service, request);
      // Whoever calls back at the same moment has joined, and their page declines what it doesn't know yet.
      const call = ringingFor(request.param("call"), userId);
      if (!call) return { ok: true };
      if (call.conversationType === "DM") {
        service.realtime.sendToUsers([call.createdBy], callFrame(service, call, "declined", { reason }));
        endCall(service, call, reason);
        return { ok: true };
      }
      const declined = live.put({ ...call, ringing: call.ringing.filter((id) => id !== userId) });
      service.realtime.send(callFrame(service, declined, "dismissed"), (receiver) => {
        return receiver.userId === userId && receiver.deviceId !== deviceId;
      });
      return { ok: true };
    },
  };
}

/** Nobody is told that they are blocked, or that their wish to write was declined: their call just isn't answered. */
export function calleesOf(
  service: Service,
  { id, type }: Pick<ConversationRecord, "id" | "type">,
  userId: string,
): Pick<CallRecord, "ringing" | "onlyFor"> {
  if (type === "CHANNEL") return { ringing: [], onlyFor: null };
  if (type === "DM") {
    const other = otherInDirect(id, userId) ?? "";
    const isRefused = membershipOf(service, id, other)?.isHidden || !mayReach(service, userId, other);
    return isRefused ? { ringing: [], onlyFor: userId } : { ringing: [other], onlyFor: null };
  }
  const isCalled = (otherId: string) => otherId !== userId && mayMeet(service, userId, otherId);
  return { ringing: memberIdsOf(service, id).filter(isCalled), onlyFor: null };
}

export function ring(service: Service, call: CallRecord): void {
  const { displayName } = service.users.get(call.createdBy) ?? {};
  service.realtime.sendToUsers(call.ringing, callFrame(service, call, "ring", { from: { displayName } }));
}

/** A call can be the first word between two people. Then the other's page has to hear of their conversation. */
export function beginTalk(service: Service, { conversationId, ringing }: CallRecord): void {
  const { conversations } = placeTables(service);
  if (ringing.length === 0 || !conversations.get(conversationId)?.openedBy) return;
  conversations.update(conversationId, { openedBy: null });
  service.realtime.sendToUsers(ringing, { t: "conv.updated", conversationId });
}

/** A call between two ends when nobody answers. In a group the caller may wait for company. */
export function stopRinging(service: Service, call: CallRecord): void {
  if (call.state !== "RINGING" && call.ringing.length === 0) return;
  if (service.now() - call.createdAt < RINGS_FOR_MS) dismissStrangers(service, call);
  else if (call.conversationType === "DM") endCall(service, call, "missed");
  else {
    const quiet = changeCall(service, { ...call, state: "ACTIVE", ringing: [] });
    service.realtime.sendToUsers(call.ringing, callFrame(service, quiet, "dismissed"));
  }
}

/** Those who have left the group since, or were taken out of it, and who has blocked the caller. The others don't hear of it. */
function dismissStrangers(service: Service, call: CallRecord): void {
  const { createdBy, ringing } = call;
  const isCalled = (id: string) => isSeenBy(service, call, id) && mayMeet(service, createdBy, id);
  const strangers = ringing.filter((id) => !isCalled(id));
  if (strangers.length === 0) return;
  const rest = callTables(service).live.put({ ...call, ringing: ringing.filter(isCalled) });
  service.realtime.sendToUsers(strangers, callFrame(service, rest, "dismissed"));
}
