/** Whom people let write to them, and add them to groups. */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import { otherInDirect } from "../rights/direct";
import type { ConversationRecord, RequestRecord } from "../rights/records";
import { orgMemberId } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { areConnected } from "./friendship-records";
import { mayReach } from "./reach";

const changes = {
  dmPolicy: v.picklist(["everyone", "communities", "connections"]),
  requestPolicy: v.picklist(["everyone", "communities", "nobody"]),
  groupAddPolicy: v.picklist(["everyone", "friends", "nobody"]),
  suggestable: v.boolean(),
};
const privacyBody = v.partial(v.object(changes));

type MessagingPrivacy = v.InferOutput<v.ObjectSchema<typeof changes, undefined>>;

const OPEN: MessagingPrivacy = {
  dmPolicy: "everyone",
  requestPolicy: "everyone",
  groupAddPolicy: "everyone",
  suggestable: true,
};

export function messagingPrivacyRoutes(service: Service): Routes {
  return {
    "GET /v1/users/me/messaging": (call) => privacyOf(service, signedInUser(service, call).user.id),

    "PUT /v1/users/me/messaging": async (call) => {
      const body = await call.json(privacyBody);
      const { user } = signedInUser(service, call);
      const changed = { ...privacyOf(service, user.id), ...body };
      privacyTable(service).put({ id: user.id, ...changed });
      return changed;
    },
  };
}

function privacyTable({ store }: Service) {
  return store.table<MessagingPrivacy & { id: string }>("messaging-privacy");
}

function privacyOf(service: Service, userId: string): MessagingPrivacy {
  const { id: _, ...privacy } = privacyTable(service).get(userId) ?? { id: userId, ...OPEN };
  return privacy;
}

/** How a first message from somebody arrives: as any other, as a request, or not at all. */
export function wayTo(service: Service, userId: string, fromUserId: string): "direct" | "request" | "none" {
  if (isWithin(service, privacyOf(service, userId).dmPolicy, userId, fromUserId)) return "direct";
  return acceptsRequests(service, userId, fromUserId) ? "request" : "none";
}

/** Who has blocked this person doesn't wait for their answer any more. */
export function openRequest(
  service: Service,
  { request }: ConversationRecord,
  userId: string,
): RequestRecord | null {
  const isOpen = request && (request.from === userId || mayReach(service, userId, request.from));
  return isOpen ? request : null;
}

/** What stands between this person and the other, as far as it is known by now. */
export function requestFor(
  service: Service,
  conversation: ConversationRecord,
  userId: string,
): RequestRecord | null {
  const { id, openedBy } = conversation;
  const other = otherInDirect(id, userId);
  if (!openedBy || other === null) return openRequest(service, conversation, userId);
  return wayTo(service, other, userId) === "direct" ? null : { from: userId, sent: 0 };
}

/** To write, and to connect. */
export function acceptsRequests(service: Service, userId: string, fromUserId: string): boolean {
  return isWithin(service, privacyOf(service, userId).requestPolicy, userId, fromUserId);
}

function isWithin(service: Service, policy: string, userId: string, fromUserId: string): boolean {
  return (
    policy === "everyone" ||
    areConnected(service, userId, fromUserId) ||
    (policy === "communities" && communityMates(service, userId)(fromUserId))
  );
}

export function allowsGroups(service: Service, userId: string, fromUserId: string): boolean {
  const { groupAddPolicy } = privacyOf(service, userId);
  return (
    groupAddPolicy === "everyone" ||
    (groupAddPolicy === "friends" && areConnected(service, userId, fromUserId))
  );
}

/** Whether others may be shown this person as somebody to connect with. */
export function isSuggestable(service: Service, userId: string): boolean {
  return privacyOf(service, userId).suggestable;
}

/** Who shares a community with somebody. Guests are only visiting: they make nobody near. */
export function communityMates(service: Service, userId: string): (otherId: string) => boolean {
  const { orgs, orgsOf, members } = orgTables(service);
  // The thousands who were in a community that is deleted leave it piece by piece.
  const shared = orgsOf.list({ userId }).filter(({ role, orgId }) => role !== "GUEST" && orgs.get(orgId));
  return (otherId) =>
    shared.some(({ orgId }) => {
      const other = members.get(orgMemberId(orgId, otherId));
      return other !== undefined && other.role !== "GUEST";
    });
}

/** For who doesn't read what people write to them. */
export function refuseMessages(service: Service, id: string): void {
  const closed = { dmPolicy: "connections", requestPolicy: "nobody", groupAddPolicy: "nobody" } as const;
  privacyTable(service).put({ id, ...closed, suggestable: false });
}

/** For an account that ends. */
export function removeMessagingPrivacy(service: Service, userId: string): void {
  privacyTable(service).remove(userId);
}
