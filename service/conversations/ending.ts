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
  /** Those who have messages there that nobody else sees, and null for all others. */
  lanes: readonly (string | null)[];
}

const PIECE = 50;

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
    endings.begin(service, { id: conversationId, lanes: [null] }, steps);
  });
}

export const endings = notedWork("Removing conversations", endingTable, endSome);

/** Gives whether there may be more. */
function endSome(service: Service, ending: EndingRecord): boolean {
  const { members, membersOf } = conversationTables(service);
  const { id: conversationId, lanes } = ending;
  // The people of a group go at once: nobody is near to others any more because both were in it.
  const people = membersOf.list({ conversationId }, { limit: GROUP_LIMITS.members + 1 });
  for (const { id } of people) members.remove(id);
  const owners = people.filter(({ hasOwnMessages }) => hasOwnMessages).map(({ userId }) => userId);
  const known = owners.length > 0 ? { ...ending, lanes: [...lanes, ...owners] } : ending;
  if (known !== ending) endingTable(service).put(known);
  return people.length > GROUP_LIMITS.members || removeSome(service, known);
}

/** Gives whether there may be more. */
function removeSome(service: Service, { id: conversationId, lanes }: EndingRecord): boolean {
  const tables = conversationTables(service);
  const { history, controlsIn, changesIn, shelvesIn, threadsOf, mentionsIn, usesIn } = tables;
  const indexes = [history, controlsIn, changesIn, shelvesIn, threadsOf, mentionsIn, usesIn];
  const more = [
    ...service.areas.map((area) => area.forgetConversation?.(service, conversationId) === true),
    ...lanes.map((onlyFor) => removeSomeWordsOf(service, { conversationId, onlyFor }, PIECE)),
    ...indexes.map((index) => index.removeSome({ conversationId }, PIECE) === PIECE),
  ];
  return more.includes(true);
}
