/** Keeping order in voice rooms: raised hands, and what moderators do to people who talk. */
import * as v from "valibot";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { visibleConversation } from "../rights/access";
import { log } from "../rights/activity-log";
import { checkAnswers } from "../rights/rank";
import { demand, type Standing, Standings, standingIn } from "../rights/standing";
import { placeTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { currentRights } from "./admission";
import { callerOf } from "./caller";
import { liveCall } from "./finding";
import { changeCall, leaveCall } from "./keeping";
import { identityOf, mediaOf } from "./media";
import { setMuted } from "./mutes";
import { type CallParticipant, type CallRecord, callTables, liveCallIn } from "./records";
import { callFrame, describeCall } from "./telling";

const handBody = v.object({ raised: v.boolean() });
const moderateBody = v.object({ userId: v.string(), action: v.picklist(["mute", "lower_hand", "remove"]) });
const muteBody = v.object({ muted: v.boolean() });

export function moderationRoutes(service: Service): Routes {
  return {
    "POST /v1/calls/:call/hand": async (request) => {
      const { raised } = await request.json(handBody);
      const { userId } = callerOf(service, request);
      const call = voiceRoom(service, request.param("call"), userId);
      participantOf(call, userId);
      if (call.hands.includes(userId) === raised) return { call: describeCall(service, call) };
      return { call: describeCall(service, setHand(service, call, userId, raised)) };
    },

    "POST /v1/calls/:call/moderate": async (request) => {
      const { userId, action } = await request.json(moderateBody);
      const caller = callerOf(service, request);
      const call = voiceRoom(service, request.param("call"), caller.userId);
      const { conversation, standings } = visibleConversation(service, call.conversationId, caller.userId);
      demand(standings.at(conversation), "channels.manage", "You can't moderate this room.");
      const subject = participantOf(call, userId);
      const actor = standingIn(service, conversation.orgId ?? "", caller.userId);
      checkAbove(service, actor, userId);
      if (action === "remove") disconnect(service, actor, call, subject);
      else {
        const changed = action === "lower_hand" ? setHand(service, call, userId, false) : call;
        if (action === "mute") mediaOf(service)?.turnOffMicrophone(call.id, identityOf(subject));
        service.realtime.sendToDevice(subject.deviceId, callFrame(service, changed, "moderated", { action }));
      }
      return { call: describeCall(service, callTables(service).live.get(call.id) ?? call) };
    },

    "PUT /v1/orgs/:org/voice/members/:user/mute": async (request) => {
      const { muted } = await request.json(muteBody);
      const actor = moderator(service, request, "voice.mute_members", "You can't mute people here.");
      const { org } = actor;
      const userId = request.param("user");
      service.store.together(() => {
        setMuted(service, org.id, userId, muted);
        const action = muted ? "member.voice_mute" : "member.voice_unmute";
        log(service, org.id, actor.userId, { action, target: userId });
      });
      for (const { call, participant } of placesIn(service, org.id, userId)) {
        const rights = currentRights(service, call.conversationId, participant);
        if (rights) mediaOf(service)?.setRights(call.id, identityOf(participant), rights);
      }
      return { ok: true };
    },

    "POST /v1/orgs/:org/voice/members/:user/disconnect": (request) => {
      const actor = moderator(service, request, "voice.move_members", "You can't disconnect people here.");
      for (const { call, participant } of placesIn(service, actor.org.id, request.param("user"))) {
        disconnect(service, actor, call, participant);
      }
      return { ok: true };
    },
  };
}

function voiceRoom(service: Service, id: string, userId: string): CallRecord {
  const call = liveCall(service, id, userId);
  if (call.voiceRoom) return call;
  throw new ApiFailure(400, "invalid_request", "Only voice rooms have that.");
}

function participantOf({ participants }: CallRecord, userId: string): CallParticipant {
  const participant = participants.find((candidate) => candidate.userId === userId);
  if (participant) return participant;
  throw new ApiFailure(404, "not_found", "That person isn't in this room any more.");
}

function disconnect(
  service: Service,
  { org, userId }: Standing,
  call: CallRecord,
  participant: CallParticipant,
): void {
  service.store.together(() => {
    log(service, org.id, userId, { action: "member.disconnect", target: participant.userId });
    leaveCall(service, call, participant.deviceId, "removed");
  });
}

function setHand(service: Service, call: CallRecord, userId: string, isRaised: boolean): CallRecord {
  const others = call.hands.filter((id) => id !== userId);
  return changeCall(service, { ...call, hands: isRaised ? [...others, userId] : others });
}

/** For who gets what they have raised it for. */
export function lowerHand(service: Service, conversationId: string, userId: string): void {
  const call = liveCallIn(service, conversationId);
  if (call?.hands.includes(userId)) setHand(service, call, userId, false);
}

/** Checks that the caller may do it to the person whom the address names. */
function moderator(
  service: Service,
  request: Call,
  capability: "voice.mute_members" | "voice.move_members",
  refusal: string,
): Standing {
  const { userId } = callerOf(service, request);
  const standing = standingIn(service, request.param("org"), userId);
  demand(standing.rights, capability, refusal);
  checkAbove(service, standing, request.param("user"));
  return standing;
}

function checkAbove(service: Service, actor: Standing, userId: string): void {
  if (!new Standings(service, userId).in(actor.org.id)) {
    throw new ApiFailure(404, "not_found", "That person isn't in the community any more.");
  }
  checkAnswers(service, actor, userId);
}

/** Where somebody is in a community's voice rooms. */
function placesIn(service: Service, orgId: string, userId: string) {
  const { conversations } = placeTables(service);
  return callTables(service)
    .live.filter(({ conversationId }) => conversations.get(conversationId)?.orgId === orgId)
    .flatMap((call) => {
      const participant = call.participants.find((candidate) => candidate.userId === userId);
      return participant ? [{ call, participant }] : [];
    });
}
