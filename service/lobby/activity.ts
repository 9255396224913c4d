/** Who has been busy in a community. Counting begins with the first question; after it only what is new is read. */
import { DAY_MS } from "../../contract/time/durations";
import { conversationTables } from "../conversations/tables";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";

const WEEK_MS = 7 * DAY_MS;

interface Said {
  senderUserId: string;
  serverTs: number;
}

interface Invited {
  upTo: number;
  /** Who made an invitation, by the end of its code. */
  makers: Map<string, string>;
  counts: Map<string, number>;
}

interface Counted {
  weeks: Map<string, readonly Said[]>;
  invited: Map<string, Invited>;
}

const memory = new WeakMap<Service, Counted>();

function countedIn(service: Service): Counted {
  const known = memory.get(service) ?? { weeks: new Map(), invited: new Map() };
  memory.set(service, known);
  return known;
}

/** What everybody in the channel could read, the newest last. */
export function saidThisWeek(service: Service, conversationId: string): readonly Said[] {
  const { weeks } = countedIn(service);
  const began = service.now() - WEEK_MS;
  const known = (weeks.get(conversationId) ?? []).filter(({ serverTs }) => serverTs > began);
  const news = conversationTables(service).history.list(
    { conversationId, onlyFor: null },
    { after: { serverTs: known.at(-1)?.serverTs ?? began } },
  );
  const week = [...known, ...news.map(({ senderUserId, serverTs }) => ({ senderUserId, serverTs }))];
  weeks.set(conversationId, week);
  return week;
}

/** How many people have come through each member's invitations. */
export function invitedBy(service: Service, orgId: string): ReadonlyMap<string, number> {
  const { invited } = countedIn(service);
  const known = invited.get(orgId) ?? { upTo: 0, makers: new Map(), counts: new Map() };
  invited.set(orgId, known);
  const { makers, counts } = known;
  const lines = orgTables(service).activityOfKind.list(
    { orgId, subject: "invite" },
    { after: { id: known.upTo } },
  );
  for (const { id, action, actorId, detail } of lines) {
    known.upTo = id;
    if (detail === null) continue;
    if (action === "invite.create") makers.set(detail, actorId);
    const maker = action === "invite.accept" ? makers.get(detail) : undefined;
    if (maker) counts.set(maker, (counts.get(maker) ?? 0) + 1);
  }
  return counts;
}
