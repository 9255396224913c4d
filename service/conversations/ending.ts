/**
 * The end of conversations. They are gone for everybody at once; what was said in them goes piece by piece, so that nobody
 * has to wait for it, and a service that is stopped meanwhile goes on at its next start.
 */
import { GROUP_LIMITS } from "../../contract/conversations/group-limits";
import { notedWork } from "../in-pieces";
import { removePicture } from "../pictures";
import type { Service } from "../service";
import { removeSomeWordsOf } from "./messages/words";
import { conversationTables } from "./tables";

interface EndingRecord {
  /** The conversation's. */
  id: string;
}

const PIECE = 50;
const LANES = 10;

function endingTable({ store }: Service) {
  return store.table<EndingRecord>("ending-conversations");
}

/** With everything that was said in it. Most conversations have little, and go at once. */
export function removeConversation(service: Service, conversationId: string, steps = 1): void {
  const { conversations, clocks } = conversationTables(service);
  service.store.together(() => {
    conversations.remove(conversationId);
    clocks.remove(conversationId);
    removePicture(service, conversationId);
    endings.begin(service, { id: conversationId }, steps);
  });
}

export const endings = notedWork("Removing conversations", endingTable, endSome);

/** Gives whether there may be more. */
function endSome(service: Service, { id: conversationId }: EndingRecord): boolean {
  const { members, membersOf } = conversationTables(service);
  // The people of a group go at once: nobody is near to others any more because both were in it.
  const people = membersOf.list({ conversationId }, { limit: GROUP_LIMITS.members + 1 });
  for (const { id } of people) members.remove(id);
  return people.length > GROUP_LIMITS.members || removeSome(service, conversationId);
}

/** Gives whether there may be more. */
function removeSome(service: Service, conversationId: string): boolean {
  const tables = conversationTables(service);
  const { history, controlsIn, changesIn, shelvesIn, threadsOf, mentionsIn, usesIn } = tables;
  const indexes = [history, controlsIn, changesIn, shelvesIn, threadsOf, mentionsIn, usesIn];
  const more = [
    ...service.areas.map((area) => area.forgetConversation?.(service, conversationId) === true),
    removeSomeOwn(service, conversationId),
    removeSomeWordsOf(service, { conversationId, onlyFor: null }, PIECE),
    ...indexes.map((index) => index.removeSome({ conversationId }, PIECE) === PIECE),
  ];
  return more.includes(true);
}

/** The words of what only one person saw are found as long as it is known who that is. Gives whether there may be more. */
function removeSomeOwn(service: Service, conversationId: string): boolean {
  const { ownLanes, ownLanesIn, history } = conversationTables(service);
  const lanes = ownLanesIn.list({ conversationId }, { limit: LANES });
  const isDone = lanes.map(({ id, userId: onlyFor }) => {
    const more = [
      removeSomeWordsOf(service, { conversationId, onlyFor }, PIECE),
      history.removeSome({ conversationId, onlyFor }, PIECE) === PIECE,
    ];
    if (!more.includes(true)) ownLanes.remove(id);
    return !more.includes(true);
  });
  return lanes.length === LANES || isDone.includes(false);
}
