/** Finding calls: one by its id, those that go on, and those of a conversation. */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import { visibleConversation } from "../rights/access";
import type { Routes } from "../router";
import type { Service } from "../service";
import { type CallRecord, callTables, isKnownTo, liveCallIn } from "./records";
import { describeCall, isSeenBy } from "./telling";

const MOST_LISTED = 500;
const USUALLY_LISTED = 50;

const listLimit = v.pipe(v.string(), v.toNumber(), v.integer(), v.minValue(1), v.maxValue(MOST_LISTED));

export function findingRoutes(service: Service): Routes {
  return {
    "GET /v1/calls/active": (request) => {
      const { user } = signedInUser(service, request);
      const calls = callTables(service).live.filter((call) => isSeenBy(service, call, user.id));
      return { calls: calls.slice(0, MOST_LISTED).map((call) => describeFor(service, call, user.id)) };
    },

    "GET /v1/calls/:call": (request) => {
      const { user } = signedInUser(service, request);
      return { call: describeCall(service, seenCall(service, request.param("call"), user.id)) };
    },

    "GET /v1/conversations/:id/calls": (request) => {
      const { user } = signedInUser(service, request);
      const { conversation } = visibleConversation(service, request.param("id"), user.id);
      const asked = v.safeParse(listLimit, request.url.searchParams.get("limit"));
      const limit = asked.success ? asked.output : USUALLY_LISTED;
      const place = { conversationId: conversation.id };
      const past = callTables(service).pastIn.list(place, { limit, descending: true });
      const calls = [liveCallIn(service, conversation.id) ?? [], past].flat();
      const known = calls.filter((call) => isKnownTo(call, user.id)).slice(0, limit);
      return { calls: known.map((call) => describeCall(service, call)) };
    },
  };
}

/** A page that starts late rings for what still rings: not for what was declined elsewhere, or comes from the blocked. */
function describeFor(service: Service, call: CallRecord, userId: string) {
  const ringsNot = call.state === "RINGING" && !call.ringing.includes(userId);
  return { ...describeCall(service, call), state: ringsNot ? "ACTIVE" : call.state };
}

/** To whom it isn't meant, a call doesn't exist. */
function seenCall(service: Service, id: string, userId: string): CallRecord {
  const { live, past } = callTables(service);
  const call = live.get(id) ?? past.get(id);
  if (call && isSeenBy(service, call, userId)) return call;
  throw new ApiFailure(404, "not_found", "This call no longer exists.");
}

/** For whoever wants to take part in it, or change it. */
export function liveCall(service: Service, id: string, userId: string): CallRecord {
  const call = seenCall(service, id, userId);
  if (call.state !== "ENDED") return call;
  throw new ApiFailure(410, "call_ended", "This call has already ended.");
}
