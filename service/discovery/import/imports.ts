/**
 * Takes the shape of a Discord server over into a community, a few items each second. Every item is made and ticked off
 * in one: wherever an import breaks off, it goes on from there, and makes nothing twice.
 */
import * as v from "valibot";
import {
  DiscordImportOptions,
  isImportFinished,
  previewItemsFor,
} from "../../../contract/communities/import-records";
import { signedInUser } from "../../accounts/sessions";
import { startFrom } from "../../communities/orgs";
import { DEFAULT_STARTER, starterBlueprint } from "../../communities/starter-templates";
import { hasEmoji } from "../../expressions/expressions";
import { ApiFailure } from "../../failure";
import type { Call } from "../../http";
import { visibleName } from "../../names";
import { channelsIn } from "../../rights/org-members";
import type { OrgRecord } from "../../rights/records";
import { leads } from "../../rights/rights";
import { Standings, standingIn } from "../../rights/standing";
import { orgTables } from "../../rights/tables";
import type { Routes } from "../../router";
import { newId } from "../../secrets";
import type { Service } from "../../service";
import { type ConnectionRecord, connectionOf, connectionsOf } from "./connections";
import { describeImport, type ImportItem, type ImportRecord, importTable } from "./import-records";
import { MAKERS } from "./making";
import { EXCLUDED, planImport, type Taken } from "./plan";
import { OTHER_SERVERS, type OtherServer } from "./servers";

/**
 * Counts for each import by itself: three running at once can make up to 36 items in a round.
 */
const ITEMS_A_SECOND = 12;

/**
 * The destination is either a community that exists or the name of one to be made. If both are
 * sent, the existing one wins, since it is tried first.
 */
const startBody = v.object({
  connectionId: v.string(),
  destination: v.union([
    v.object({ orgId: v.string() }),
    v.object({ name: v.pipe(visibleName, v.maxLength(80)) }),
  ]),
  options: DiscordImportOptions,
});
type Wanted = v.InferOutput<typeof startBody>;

export function importRoutes(service: Service): Routes {
  const imports = importTable(service);
  // Somebody else's import gets the same answer as one that doesn't exist.
  const own = (call: Call): ImportRecord => {
    const { user } = signedInUser(service, call);
    const known = imports.get(call.param("import"));
    if (known?.userId === user.id) return known;
    throw new ApiFailure(404, "not_found", "That import isn't there any more.");
  };
  return {
    "GET /v1/discord/connections/:connection/preview": (call) => {
      const { user } = signedInUser(service, call);
      const server = serverOf(connectionOf(service, user.id, call.param("connection")));
      const orgId = call.url.searchParams.get("orgId");
      // Without a community the preview is for one still to be made. With one, the user must lead
      // it, because the plan shows what it already has.
      const org = orgId === null ? null : ledBy(service, orgId, user.id);
      const { id, name, description } = server;
      const items = planImport(server, takenIn(service, org));
      return { guild: { id, name, description }, items, excluded: EXCLUDED };
    },

    "POST /v1/discord/imports": async (call) => {
      const wanted = await call.json(startBody);
      // After the body has been read nothing waits any more, so the community can't change between
      // planning and storing the import.
      const { user } = signedInUser(service, call);
      const connection = connectionOf(service, user.id, wanted.connectionId);
      return { import: describeImport(start(service, connection, wanted)) };
    },

    "GET /v1/discord/imports/:import": (call) => {
      const known = own(call);
      return { import: describeImport(known), items: known.items };
    },

    "POST /v1/discord/imports/:import/retry": (call) => {
      const known = own(call);
      // Asking again while it still runs changes nothing and just gives its present state.
      if (!isImportFinished(known)) return { import: describeImport(known) };
      // Looks for the server, not for the connection the import began with, because connecting
      // again after expiry gives another id.
      if (!connectionsOf(service, known.userId).some(({ guildId }) => guildId === known.guildId)) {
        throw new ApiFailure(409, "not_connected", `Connect ${known.guildName} again first.`);
      }
      // Only failed items go back to pending. Those done stay done, so a retry never makes them a
      // second time.
      const items = known.items.map((item): ImportItem => {
        return item.status === "failed" ? { ...item, status: "pending", note: null } : item;
      });
      // Nothing is made here. As "running", the import is picked up by the next round of
      // continueImports.
      const changes = { items, status: "running", error: null, finishedAt: null } as const;
      return { import: describeImport(imports.update(known.id, changes)) };
    },
  };
}

/**
 * Imports look the server up again for each item. If it is gone by then, the item fails with this
 * message.
 */
function serverOf({ guildId }: Pick<ConnectionRecord, "guildId">): OtherServer {
  const server = OTHER_SERVERS.get(guildId);
  if (server) return server;
  throw new ApiFailure(502, "discord_unavailable", "Discord doesn't show that server any more.");
}

function ledBy(service: Service, orgId: string, userId: string): OrgRecord {
  const standing = standingIn(service, orgId, userId);
  if (leads(standing)) return standing.org;
  throw new ApiFailure(403, "forbidden", "Only owners and admins can import into a community.");
}

/** Nothing that is there already is made again, nor replaced. A community that is still to begin has nothing. */
function takenIn(service: Service, org: OrgRecord | null): Taken {
  if (!org) return () => false;
  const { roles, categories } = orgTables(service);
  // Read once for the whole plan. Archived roles and channels don't count, so an archived
  // "general" doesn't keep a new one from being made. Channels without a name drop out as well.
  const names = {
    role: roles.listBy("orgId", org.id).flatMap(({ archived, name }) => (archived ? [] : name)),
    category: categories.listBy("orgId", org.id).map(({ name }) => name),
    channel: channelsIn(service, org.id).flatMap(({ archived, name }) => (archived ? [] : (name ?? []))),
  };
  // Names have to be equal to the letter, capitals included. For the icon the name doesn't matter:
  // a community that has a photo keeps it.
  return (kind, name) => {
    if (kind === "icon") return org.photoRev !== null;
    return kind === "emoji" ? hasEmoji(service, org.id, name) : names[kind].includes(name);
  };
}

/**
 * Checks and plans first, and writes only once there is something to make.
 */
function start(service: Service, connection: ConnectionRecord, { destination, options }: Wanted) {
  const { userId, guildId, guildName } = connection;
  const newName = "name" in destination ? destination.name : null;
  const org = "orgId" in destination ? ledBy(service, destination.orgId, userId) : null;
  const plan = previewItemsFor(planImport(serverOf(connection), takenIn(service, org)), options);
  // Must stay ahead of the writing, or a choice that brings nothing would still leave a new, empty
  // community behind.
  if (!plan.some(({ action }) => action === "create")) {
    throw new ApiFailure(400, "nothing_to_import", "There is nothing to import with these choices.");
  }
  // A new community and its import are stored in one, so neither can be there without the other.
  return service.store.together(() => {
    // Made before the record, because a new community takes the same id as its request id.
    const id = newId("imp");
    return importTable(service).put({
      id,
      userId,
      guildId,
      guildName,
      orgId: org?.id ?? startCommunity(service, userId, newName ?? guildName, options.channels, id).id,
      options,
      status: "running",
      error: null,
      items: plan.map(({ action, ...item }) => {
        // The plan's intention becomes the item's state: create, skip, create is stored as
        // pending, skipped, pending.
        return { ...item, status: action === "create" ? "pending" : "skipped" };
      }),
      createdAt: service.now(),
      finishedAt: null,
    });
  });
}

/** Its channels are those that come over. Without them it begins with the usual ones. */
function startCommunity(
  service: Service,
  userId: string,
  name: string,
  withChannels: boolean,
  requestId: string,
): OrgRecord {
  const usual = withChannels ? null : starterBlueprint(DEFAULT_STARTER);
  const about = { name, description: null, requestId, kind: "community" } as const;
  // A new community starts closed to strangers, whatever is brought into it.
  const access = { visibility: "private", joinPolicy: "invite" } as const;
  // An empty blueprint, so that the usual channels don't mix with those that come over.
  const nothing = { everyone: null, roles: [], categories: [] };
  return startFrom(service, userId, { ...about, ...access }, usual ?? nothing);
}

/** Each second, and first when the service has been away. */
export function continueImports(service: Service): void {
  for (const { id } of importTable(service).listBy("status", "running")) {
    // Each step is stored by itself, so a failure undoes one item and not the whole round. Once an
    // import has ended, the steps left over return at once.
    for (let step = 0; step < ITEMS_A_SECOND; step++) makeNext(service, id);
  }
}

/**
 * Makes the first pending item, or ends the import if there is none. Ending takes a step of its
 * own: an import of exactly 12 items makes them all in one round and is completed in the next.
 */
function makeNext(service: Service, importId: string): void {
  const imports = importTable(service);
  // Read anew at each step, since the step before has stored another list of items or ended the
  // import.
  const running = imports.get(importId);
  if (running?.status !== "running") return;
  const finish = (changes: Pick<ImportRecord, "status" | "error">) =>
    imports.update(importId, { ...changes, finishedAt: service.now() });
  const { items, userId, orgId, options } = running;
  const next = items.find(({ status }) => status === "pending");
  if (!next) {
    // Looks at all the items, so a single failure is enough for "completed_with_errors". Skipped
    // ones don't count as failures.
    const hasFailed = items.some(({ status }) => status === "failed");
    finish({ status: hasFailed ? "completed_with_errors" : "completed", error: null });
    return;
  }
  // Looked up for every item, because the user may leave the community while the import is
  // running. What is still pending then stays so.
  const standing = new Standings(service, userId).in(orgId);
  if (!standing) {
    finish({ status: "failed", error: "You aren't in that community any more." });
    return;
  }
  // Replaces this one item and keeps the rest and their order. It finds the item by identity, so
  // it has to work on the list read in this step.
  const tick = (changes: Partial<ImportItem>) =>
    imports.update(importId, {
      items: items.map((item) => (item === next ? { ...item, ...changes } : item)),
    });
  try {
    // The item and its tick are stored together. Apart, a break between them would leave the thing
    // made but still pending, and it would be made again.
    service.store.together(() => {
      // The key is the kind, one separating character and the id. For "channel", with seven
      // letters, the id begins at position 8.
      const id = next.key.slice(next.kind.length + 1);
      MAKERS[next.kind](service, { standing, server: serverOf(running), options }, id);
      tick({ status: "done" });
    });
  } catch (error) {
    // A refusal carries a message meant for people and becomes the item's note. Anything else goes
    // to the log in detail, and the user sees only a general sentence.
    const isRefusal = error instanceof ApiFailure;
    if (!isRefusal)
      service.log(`Importing ${next.key} failed: ${error instanceof Error ? error.stack : error}`);
    // Stands outside the step that failed, so the mark is kept. With the item no longer pending,
    // the next step moves on instead of trying it forever.
    tick({ status: "failed", note: isRefusal ? error.message : "The server had a problem with it." });
  }
}
