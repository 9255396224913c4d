/** What happened in a community: a feed for its members, and the whole log for those who look after it. */
import { signedInUser } from "../accounts/sessions";
import { visibleConversation } from "../conversations/access";
import { conversationTables } from "../conversations/tables";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import type { Service } from "../service";
import type { ActivityRecord } from "./records";
import { demand, type Standing, standingIn } from "./standing";
import { communityTables } from "./tables";

const PAGE = 50;
const LONGEST_PAGE = 100;

/** The log's filters speak of the community, its entries of the org. */
const SUBJECTS: Readonly<Record<string, string>> = { community: "org" };

type Entry = Pick<ActivityRecord, "action"> & Partial<Pick<ActivityRecord, "target" | "detail">>;

export function log(service: Service, orgId: string, actorId: string, entry: Entry): void {
  const id = service.store.nextNumber("activity");
  const [subject = ""] = entry.action.split(".");
  const at = service.now();
  communityTables(service).activity.put({
    target: null,
    detail: null,
    ...entry,
    id,
    orgId,
    subject,
    actorId,
    at,
  });
}

export function activityRoutes(service: Service): Routes {
  return {
    "GET /v1/orgs/:org/activity": (call) => {
      const { user } = signedInUser(service, call);
      const standing = standingIn(service, call.param("org"), user.id);
      if (standing.role === "GUEST") {
        throw new ApiFailure(403, "forbidden", "Guests can't see the community's activity.");
      }
      const { activityOf } = communityTables(service);
      const latest = activityOf.list({ orgId: standing.org.id }, { limit: PAGE, descending: true });
      // What a channel is called is for those who see it.
      const entries = latest.filter(({ target }) => isOpen(service, standing, target));
      return { activity: entries.map((entry) => ({ ...describe(service, entry), detail: null })) };
    },

    "GET /v1/orgs/:org/audit": (call) => {
      const { user } = signedInUser(service, call);
      const { org, rights } = standingIn(service, call.param("org"), user.id);
      demand(rights, "audit.view", "You can't see this community's audit log.");
      const query = call.url.searchParams;
      const limit = Math.min(LONGEST_PAGE, Math.max(1, Math.trunc(Number(query.get("limit"))) || PAGE));
      const entries = readLog(service, org.id, query, limit);
      return {
        entries: entries.map((entry) => describe(service, entry)),
        nextBefore: entries.length === limit ? (entries.at(-1)?.id ?? null) : null,
      };
    },
  };
}

function readLog(service: Service, orgId: string, query: URLSearchParams, limit: number): ActivityRecord[] {
  const { activityOf, activityOfKind, activityOfActor } = communityTables(service);
  const kind = query.get("action");
  const subject = kind === null ? null : (SUBJECTS[kind] ?? kind);
  const actorId = query.get("actorId");
  const found: ActivityRecord[] = [];
  let before = Number(query.get("before")) || Number.MAX_SAFE_INTEGER;
  for (;;) {
    const page = { before: { id: before }, limit, descending: true };
    const batch =
      subject !== null
        ? activityOfKind.list({ orgId, subject }, page)
        : actorId !== null
          ? activityOfActor.list({ orgId, actorId }, page)
          : activityOf.list({ orgId }, page);
    found.push(...batch.filter((entry) => actorId === null || entry.actorId === actorId));
    if (batch.length < limit || found.length >= limit) return found.slice(0, limit);
    before = batch.at(-1)?.id ?? 0;
  }
}

function isOpen(service: Service, { userId }: Standing, target: string | null): boolean {
  if (target === null || !conversationTables(service).conversations.get(target)) return true;
  try {
    return Boolean(visibleConversation(service, target, userId));
  } catch {
    return false;
  }
}

function describe(service: Service, { id, at, action, actorId, target, detail }: ActivityRecord) {
  return { id, at, action, actorId, actorName: service.users.get(actorId)?.displayName, target, detail };
}
