/** What becomes of somebody's conversations when their account ends: others keep what they have received, and no more. */
import { forgetCallsFor } from "../calls/keeping";
import { notedWork } from "../in-pieces";
import { removeLater } from "../leftovers";
import type { MemberRecord, OwnLaneRecord } from "../rights/records";
import type { Service } from "../service";
import { announceTo } from "./announce";
import { removeConversation } from "./ending";
import { leaveGroup } from "./membership";
import { clearMessage } from "./messages/keep-message";
import { conversationTables } from "./tables";

interface LeavingRecord {
  /** The user's, who is gone already. */
  id: string;
  /** The last change that was looked at in the conversation that they leave next. */
  seen?: { id: string };
}

/** Most people have no more, and leave at once. */
const FIRST_STEPS = 20;
const MESSAGES = 5;
const CHANGES = 100;

function leavingTable({ store }: Service) {
  return store.table<LeavingRecord>("leaving-people");
}

export function leaveConversations(service: Service, userId: string): void {
  const { queueOf } = conversationTables(service);
  for (const { id } of service.devices.listBy("userId", userId)) {
    removeLater(service, queueOf, { deviceId: id });
  }
  departures.begin(service, { id: userId }, FIRST_STEPS);
}

export const departures = notedWork("Removing what people leave", leavingTable, leaveSome);

/** Gives whether there may be more. */
function leaveSome(service: Service, leaving: LeavingRecord): boolean {
  const { members, placesOf, ownLanes, ownLanesOf } = conversationTables(service);
  const [member] = placesOf.list({ userId: leaving.id }, { limit: 1 });
  // They may have left something where they aren't any more.
  const place = member ?? ownLanesOf.list({ userId: leaving.id }, { limit: 1 })[0];
  if (!place) return false;
  if (removeSomeOwn(service, leaving, place)) return true;
  ownLanes.remove(place.id);
  leavingTable(service).put({ id: leaving.id });
  if (!member) return true;
  if (member.type === "GROUP") leaveGroup(service, member.conversationId, member.userId);
  else if (member.type === "DM") leaveDirect(service, member);
  else members.remove(member.id);
  return true;
}

/** What nobody but this person has seen there. Gives whether there may be more. */
function removeSomeOwn(
  service: Service,
  { seen }: LeavingRecord,
  { id, type, conversationId, userId }: OwnLaneRecord & Partial<Pick<MemberRecord, "type">>,
): boolean {
  const tables = conversationTables(service);
  const own = tables.history.list({ conversationId, onlyFor: userId }, { limit: MESSAGES });
  for (const message of own) {
    clearMessage(service, message);
    tables.messages.remove(message.id);
  }
  if (own.length === MESSAGES) return true;
  // Only between two people is there something done to a message that one of them doesn't see.
  if (type === "DM") {
    const changes = tables.changesIn.list({ conversationId }, { after: seen, limit: CHANGES });
    for (const change of changes) if (change.event.onlyFor === userId) tables.changes.remove(change.id);
    leavingTable(service).put({ id: userId, seen: changes.at(-1) && { id: changes.at(-1)?.id ?? "" } });
    if (changes.length === CHANGES) return true;
    forgetCallsFor(service, conversationId, userId);
  }
  removeLater(service, tables.controlsIn, { conversationId, onlyFor: userId });
  removeLater(service, tables.mentionsOf, { called: id });
  return false;
}

function leaveDirect(service: Service, { id, conversationId }: MemberRecord): void {
  const { members, membersOf, conversations } = conversationTables(service);
  members.remove(id);
  const [other] = membersOf.list({ conversationId });
  const isKept = other && !other.isHidden && !conversations.get(conversationId)?.openedBy;
  if (!isKept) removeConversation(service, conversationId);
  if (other) announceTo(service, conversationId, [other.userId]);
}
