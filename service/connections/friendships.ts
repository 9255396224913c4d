/** Connections between people: one asks, the other accepts. Nobody is told of a refusal or an end. */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import { acceptRequest } from "../conversations/requests";
import { ApiFailure } from "../failure";
import { answerList } from "../long-answer";
import { describePerson, summaryOf } from "../people/describe";
import { findByUsername } from "../people/finding";
import {
  areConnected,
  type FriendshipRecord,
  friendshipId,
  friendshipTable,
} from "../people/friendship-records";
import { acceptsRequests, isSuggestable } from "../people/messaging-privacy";
import { mayMeet } from "../people/reach";
import { sightsOf } from "../people/sight";
import { directId } from "../rights/direct";
import { memberIdsOfOrg } from "../rights/org-members";
import { orgTables, placeTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";

const MOST_SUGGESTED = 50;

const requestBody = v.union([
  v.object({ userId: v.string() }),
  v.object({ username: v.pipe(v.string(), v.trim(), v.toLowerCase(), v.minLength(1), v.maxLength(64)) }),
]);

export function friendshipRoutes(service: Service): Routes {
  const { friendships, friendshipsOf } = friendshipTable(service);
  const listOf = (userId: string) => {
    const seePerson = sightsOf(service, userId);
    return friendshipsOf.list({ userId }, { descending: true }).flatMap((friendship) => {
      const other = service.users.get(friendship.otherId);
      return other ? [{ ...friendship, user: summaryOf(service, other, seePerson(other.id)) }] : [];
    });
  };
  return {
    "GET /v1/connections": (call) => {
      const { user } = signedInUser(service, call);
      const all = listOf(user.id);
      const inState = (state: string) => all.filter((friendship) => friendship.state === state);
      const requests = (state: string) =>
        inState(state).map(({ user: person, at }) => ({ user: person, at }));
      return {
        connected: inState("connected").map(({ user: person }) => person),
        incoming: requests("received").filter(({ user: person }) => mayMeet(service, user.id, person.id)),
        outgoing: requests("sent"),
      };
    },

    "POST /v1/connections": async (call) => {
      const body = await call.json(requestBody);
      const { user } = signedInUser(service, call);
      const other =
        "userId" in body ? service.users.get(body.userId) : findByUsername(service, user.id, body.username);
      if (!other) throw new ApiFailure(404, "not_found", "There is nobody with that username.");
      if (other.id === user.id)
        throw new ApiFailure(400, "invalid_request", "You can't connect with yourself.");
      return { state: connect(service, user.id, other.id, other.displayName) };
    },

    "POST /v1/connections/:user/accept": (call) => {
      const { user } = signedInUser(service, call);
      const otherId = call.param("user");
      const isAsked = friendships.get(friendshipId(user.id, otherId))?.state === "received";
      if (!isAsked || !mayMeet(service, user.id, otherId)) {
        throw new ApiFailure(409, "no_request", "That request isn't there any more.");
      }
      befriend(service, user.id, otherId);
      return { ok: true };
    },

    "DELETE /v1/connections/:user": (call) => {
      const { user } = signedInUser(service, call);
      disconnect(service, user.id, call.param("user"));
      return { ok: true };
    },

    "GET /v2/people/suggested": (call) =>
      answerList(service, call, "people", (userId) => suggestedFor(service, userId)),
  };
}

function connect(service: Service, userId: string, otherId: string, name: string): "accepted" | "pending" {
  const { friendships } = friendshipTable(service);
  const known = friendships.get(friendshipId(userId, otherId))?.state;
  if (known === "connected") return "accepted";
  if (known === "sent") return "pending";
  // While one of them has blocked the other, neither is told what the other has asked.
  if (known === "received" && mayMeet(service, userId, otherId)) {
    befriend(service, userId, otherId);
    return "accepted";
  }
  if (!acceptsRequests(service, otherId, userId)) {
    const message = `${name} only accepts messages from people they're connected with.`;
    throw new ApiFailure(403, "requests_not_allowed", message);
  }
  keepBoth(service, userId, otherId, "sent", "received");
  return "pending";
}

function befriend(service: Service, userId: string, otherId: string): void {
  service.store.together(() => {
    keepBoth(service, userId, otherId, "connected", "connected");
    // Friends needn't ask whether they may write.
    const talk = placeTables(service).conversations.get(directId(userId, otherId));
    if (talk?.request) acceptRequest(service, talk);
    showEachOther(service, userId, otherId);
  });
}

type State = FriendshipRecord["state"];

function keepBoth(service: Service, userId: string, otherId: string, own: State, others: State): void {
  const { friendships } = friendshipTable(service);
  const at = service.now();
  service.store.together(() => {
    friendships.put({ id: friendshipId(userId, otherId), userId, otherId, state: own, at });
    friendships.put({
      id: friendshipId(otherId, userId),
      userId: otherId,
      otherId: userId,
      state: others,
      at,
    });
  });
  announceBoth(service, userId, otherId);
}

function disconnect(service: Service, userId: string, otherId: string): void {
  const { friendships } = friendshipTable(service);
  const wereFriends = areConnected(service, userId, otherId);
  service.store.together(() => {
    friendships.remove(friendshipId(userId, otherId));
    friendships.remove(friendshipId(otherId, userId));
    if (wereFriends) showEachOther(service, userId, otherId);
  });
  announceBoth(service, userId, otherId);
}

/** Friends are contacts: from now on they may see more of each other, or less. */
function showEachOther(service: Service, userId: string, otherId: string): void {
  service.realtime.sendToUsers([userId], { t: "user.updated", userId: otherId });
  service.realtime.sendToUsers([otherId], { t: "user.updated", userId });
}

function announceBoth(service: Service, userId: string, otherId: string): void {
  service.realtime.sendToUsers([userId, otherId], { t: "connections.updated" });
}

/** People from one's communities, those first with whom one shares the most. Guests meet nobody there. */
function* suggestedFor(service: Service, userId: string) {
  const { orgs, orgsOf } = orgTables(service);
  const { friendships } = friendshipTable(service);
  const shared = new Map<string, number>();
  for (const { orgId, role: ownRole } of orgsOf.list({ userId })) {
    if (ownRole === "GUEST" || !orgs.get(orgId)) continue;
    for (const role of ["OWNER", "ADMIN", "MEMBER"] as const) {
      for (const otherId of memberIdsOfOrg(service, orgId, { role })) {
        shared.set(otherId, (shared.get(otherId) ?? 0) + 1);
      }
    }
    yield null;
  }
  const isOpen = (otherId: string) =>
    otherId !== userId &&
    isSuggestable(service, otherId) &&
    !friendships.get(friendshipId(userId, otherId)) &&
    mayMeet(service, userId, otherId);
  let left = MOST_SUGGESTED;
  for (const [otherId, sharedCommunities] of [...shared].sort(([, one], [, other]) => other - one)) {
    const other = isOpen(otherId) && service.users.get(otherId);
    yield other ? { user: describePerson(service, other, userId), sharedCommunities } : null;
    if (other && --left === 0) return;
  }
}

/** For an account that ends. */
export function removeFriendships(service: Service, userId: string): void {
  for (const { otherId } of friendshipTable(service).friendshipsOf.list({ userId })) {
    disconnect(service, userId, otherId);
  }
}
