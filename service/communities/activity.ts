/** What happened in a community: a feed for its members, and the whole log for those who look after it. */
import { signedInUser } from "../accounts/sessions";
import { conversationTables } from "../conversations/tables";
import { ApiFailure, unlessRefused } from "../failure";
import { visibleConversation } from "../rights/access";
import type { ActivityRecord } from "../rights/records";
import { demand, type Standing, standingIn } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";

const PAGE = 50;
const LONGEST_PAGE = 100;

/** The log's filters speak of the community, its entries of the org. */
const SUBJECTS: ReadonlyMap<string | null, string> = new Map([["community", "org"]]);

const DONE: ReadonlyMap<string, string> = new Map([
  ["accept", "accepted"],
  ["add", "added"],
  ["approve", "approved"],
  ["archive", "archived"],
  ["assign", "assigned"],
  ["ban", "banned"],
  ["cancel", "cancelled"],
  ["create", "created"],
  ["decline", "declined"],
  ["delete", "deleted"],
  ["disconnect", "disconnected"],
  ["dismiss", "dismissed"],
  ["give", "given"],
  ["handle", "handled"],
  ["leave", "left"],
  ["lock", "locked"],
  ["remove", "removed"],
  ["rename", "renamed"],
  ["reopen", "reopened"],
  ["restore", "restored"],
  ["revoke", "revoked"],
  ["take", "taken"],
  ["timeout", "timed_out"],
  ["timeout_end", "timeout_ended"],
  ["unassign", "unassigned"],
  ["unban", "unbanned"],
  ["unlock", "unlocked"],
  ["update", "updated"],
  ["voice_ban", "voice_banned"],
  ["voice_mute", "voice_muted"],
  ["voice_unban", "voice_unbanned"],
  ["voice_unmute", "voice_unmuted"],
]);

export function activityRoutes(service: Service): Routes {
  return {
    "GET /v1/orgs/:org/activity": (call) => {
      const { user } = signedInUser(service, call);
      const standing = standingIn(service, call.param("org"), user.id);
      if (standing.role === "GUEST") {
        throw new ApiFailure(403, "forbidden", "Guests can't see the community's activity.");
      }
      const { activityOf } = orgTables(service);
      const latest = activityOf.list({ orgId: standing.org.id }, { limit: PAGE, descending: true });
      // What a channel is called is for those who see it.
      const entries = latest.filter((entry) => isForAll(entry) && isOpen(service, standing, entry.target));
      return { activity: entries.map((entry) => describeForAll(service, entry)) };
    },

    "GET /v1/orgs/:org/audit": (call) => {
      const { user } = signedInUser(service, call);
      const { org, rights } = standingIn(service, call.param("org"), user.id);
      demand(rights, "audit.view", "You can't see this community's audit log.");
      const query = call.url.searchParams;
      const limit = Math.min(LONGEST_PAGE, Math.max(1, Math.trunc(Number(query.get("limit"))) || PAGE));
      const entries = readLog(service, org.id, query, limit);
      return {
        entries: entries.map((entry) => describeInFull(service, entry)),
        nextBefore: entries.length === limit ? (entries.at(-1)?.id ?? null) : null,
      };
    },
  };
}

function readLog(service: Service, orgId: string, query: URLSearchParams, limit: number): ActivityRecord[] {
  const { activity, activityOf, activityOfKind, activityOfActor } = orgTables(service);
  const kind = query.get("action");
  const subject = SUBJECTS.get(kind) ?? kind;
  const actorId = query.get("actorId");
  const before = { id: Number(query.get("before")) || Number.MAX_SAFE_INTEGER };
  const page = { before, limit, descending: true };
  if (subject !== null && actorId !== null) {
    return activity.index("orgId", "actorId", "subject", "id").list({ orgId, actorId, subject }, page);
  }
  if (subject !== null) return activityOfKind.list({ orgId, subject }, page);
  return actorId === null ? activityOf.list({ orgId }, page) : activityOfActor.list({ orgId, actorId }, page);
}

/** Of what happens to members, everybody hears only that they come, go or have another place. */
function isForAll({ subject, action }: ActivityRecord): boolean {
  return subject !== "report" && (subject !== "member" || /^member\.(?:add|leave|remove|role)$/.test(action));
}

function isOpen(service: Service, { userId }: Standing, target: string | null): boolean {
  if (target === null || !conversationTables(service).conversations.get(target)) return true;
  return unlessRefused(() => visibleConversation(service, target, userId)) !== null;
}

function describe(service: Service, { id, at, action, actorId, target, detail }: ActivityRecord) {
  return { id, at, action, actorId, actorName: service.users.get(actorId)?.displayName, target, detail };
}

/** Of details, all hear only how an event is called, for as long as there is the room that says for whom it is. */
function describeForAll(service: Service, entry: ActivityRecord) {
  const { meetingId, target, detail } = entry;
  const hasRoom = target !== null && conversationTables(service).conversations.get(target) !== undefined;
  const event = meetingId !== undefined && hasRoom ? { target: meetingId, detail } : { detail: null };
  return { ...describe(service, entry), ...event };
}

/** People go by the names that they have now, and who has left the service by none. */
function describeInFull(service: Service, entry: ActivityRecord) {
  const nameOf = (id: string | null = null) => id && service.users.get(id)?.displayName;
  const parts = [nameOf(entry.target), entry.detail, nameOf(entry.personId)];
  const detail = parts.filter(Boolean).join(" · ") || null;
  return { ...describe(service, entry), action: asDone(entry.action), detail };
}

/** Readers see it as words. What isn't a deed is a thing that somebody has changed. */
function asDone(action: string): string {
  const [subject = "", ...rest] = action.split(".");
  const deed = rest.pop() ?? "";
  return [subject === "org" ? "community" : subject, ...rest, DONE.get(deed) ?? `${deed}.changed`].join(".");
}
