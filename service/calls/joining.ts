/** Starting calls, coming to them, and leaving. */
import * as v from "valibot";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import type { ConversationRecord } from "../rights/records";
import type { Routes } from "../router";
import { newId } from "../secrets";
import type { Service } from "../service";
import { admitNewcomer, mediaToken } from "./admission";
import { type Caller, callerOf } from "./caller";
import { newCall } from "./course";
import { liveCall } from "./finding";
import { endCall, enterCall, leaveCall } from "./keeping";
import { type CallRecord, callTables, isKnownTo, liveCallIn } from "./records";
import { beginTalk, calleesOf, ring } from "./ringing";
import { describeCall } from "./telling";

/** Whoever has lost their connection for longer isn't likely to answer for the call's key. */
const ANSWERS_WITHIN_MS = 10_000;
/** On this machine no screen is too large. */
const LIMITS = { screen: [{ id: "max60", width: 2560, height: 1440, fps: 60 }], voiceKbps: 128 };

const startBody = v.object({ conversationId: v.string(), video: v.optional(v.boolean(), false) });

export function joiningRoutes(service: Service): Routes {
  const pass = (request: Call, call: CallRecord, { deviceId }: Caller) => {
    const url = request.origin.replace("http", "ws");
    const token = mediaToken(service, call.id, deviceId);
    return { call: describeCall(service, call), media: { url, token, room: call.id, limits: LIMITS } };
  };
  const join = (request: Call, call: CallRecord, caller: Caller) => {
    return { ...pass(request, enterCall(service, call, caller), caller), joinedExisting: true };
  };
  const leave = (request: Call) => {
    const { deviceId } = callerOf(service, request);
    const call = callTables(service).live.get(request.param("call"));
    if (call) leaveCall(service, call, deviceId, hasLostOthers(service, call, deviceId) ? "lost" : "hangup");
    return { ok: true };
  };
  return {
    "POST /v1/calls": async (request) => {
      const { conversationId, video } = await request.json(startBody);
      const caller = callerOf(service, request);
      const conversation = admitNewcomer(service, conversationId, caller.userId);
      return service.store.together(() => {
        const going = callToJoin(service, conversationId, caller);
        if (going) return join(request, going, caller);
        const call = begin(service, conversation, caller, video);
        beginTalk(service, call);
        const started = enterCall(service, call, caller);
        ring(service, started);
        return { ...pass(request, started, caller), joinedExisting: false };
      });
    },

    "POST /v1/calls/:call/join": (request) => {
      const caller = callerOf(service, request);
      const call = liveCall(service, request.param("call"), caller.userId);
      admitNewcomer(service, call.conversationId, caller.userId);
      return service.store.together(() => join(request, call, caller));
    },

    /** The media server says by itself who is connected; pages only learn whether they still belong there. */
    "POST /v1/calls/:call/connected": (request) => {
      const { userId, deviceId } = callerOf(service, request);
      const { participants } = liveCall(service, request.param("call"), userId);
      if (participants.some((participant) => participant.deviceId === deviceId)) return { ok: true };
      throw new ApiFailure(404, "not_found", "You're no longer in this call.");
    },

    "POST /v1/calls/:call/leave": leave,
    // A call between two ends with either of them. In all others, whoever is still there goes on talking.
    "POST /v1/calls/:call/end": leave,
  };
}

/** Who goes then has only given up waiting. */
function hasLostOthers(service: Service, { participants }: CallRecord, deviceId: string): boolean {
  const lostSince = service.now() - ANSWERS_WITHIN_MS;
  const lost = participants.filter(({ absentSince }) => absentSince !== null && absentSince < lostSince);
  const isHere = lost.every((participant) => participant.deviceId !== deviceId);
  return isHere && lost.length > 0 && lost.length === participants.length - 1;
}

/**
 * The call that goes on in the conversation. Only the pages in it know its key, so one that nobody can let this device
 * into ends here, and a new one takes its place.
 */
function callToJoin(service: Service, conversationId: string, caller: Caller): CallRecord | null {
  const call = liveCallIn(service, conversationId);
  if (!call) return null;
  const answersSince = service.now() - ANSWERS_WITHIN_MS;
  const mayAnswer = call.participants.some(({ deviceId, absentSince }) => {
    return deviceId !== caller.deviceId && (absentSince ?? answersSince) >= answersSince;
  });
  // Between two, the device that began the call is the one that hands out the key. It has forgotten it.
  const isForgotten = call.conversationType === "DM" && call.createdOn === caller.deviceId;
  if (mayAnswer && !isForgotten && isKnownTo(call, caller.userId)) return call;
  endCall(service, call, "lost");
  return null;
}

function begin(
  service: Service,
  conversation: ConversationRecord,
  { userId, deviceId }: Caller,
  video: boolean,
): CallRecord {
  return newCall({
    id: newId("call"),
    conversationId: conversation.id,
    conversationType: conversation.type,
    voiceRoom: conversation.channel !== null,
    createdBy: userId,
    createdOn: deviceId,
    video,
    createdAt: service.now(),
    ...calleesOf(service, conversation, userId),
  });
}
