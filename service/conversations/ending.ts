/**
 * The end of conversations. They are gone for everybody at once; what was said in them goes piece by piece, so that nobody
 * has to wait for it, and a service that is stopped meanwhile goes on at its next start.
 */
import { inPieces } from "../in-pieces";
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

/** Most conversations have no more, and go at once. */
const FIRST_PIECE = 20;
const PIECE = 200;
const PIECE_MS = 10;

function endingTable({ store }: Service) {
  return store.table<EndingRecord>("ending-conversations");
}

/** With everything that was said in it. */
export function removeConversation(service: Service, conversationId: string): void {
  const { conversations, clocks, membersOf } = conversationTables(service);
  service.store.together(() => {
    conversations.remove(conversationId);
    clocks.remove(conversationId);
    removePicture(service, conversationId);
    const owners = membersOf.list({ conversationId }).filter(({ hasOwnMessages }) => hasOwnMessages);
    const ending = { id: conversationId, lanes: [null, ...owners.map(({ userId }) => userId)] };
    const isMore = removeSome(service, ending, FIRST_PIECE);
    membersOf.removeAll({ conversationId });
    if (!isMore) return;
    endingTable(service).put(ending);
    service.store.afterwards(() => void endConversations(service));
  });
}

const busy = new WeakSet<Service>();

/** Also called at the start, for what was left over. */
export async function endConversations(service: Service): Promise<void> {
  const endings = endingTable(service);
  if (busy.has(service) || !endings.find(() => true)) return;
  busy.add(service);
  await inPieces(service, "Removing conversations", () => endNext(service));
  busy.delete(service);
}

function endNext(service: Service): boolean {
  const endings = endingTable(service);
  const next = endings.find(() => true);
  if (!next) {
    service.store.settle();
    return false;
  }
  const end = performance.now() + PIECE_MS;
  service.store.together(() => {
    let isMore = true;
    while (isMore && performance.now() < end) isMore = removeSome(service, next, PIECE);
    if (!isMore) endings.remove(next.id);
  });
  return true;
}

/** Gives whether there may be more. */
function removeSome(service: Service, { id: conversationId, lanes }: EndingRecord, limit: number): boolean {
  const tables = conversationTables(service);
  const { history, controlsIn, changesIn, shelvesIn, threadsOf, mentionsIn, usesIn } = tables;
  const indexes = [history, controlsIn, changesIn, shelvesIn, threadsOf, mentionsIn, usesIn];
  const more = [
    ...service.areas.map((area) => area.forgetConversation?.(service, conversationId) === true),
    ...lanes.map((onlyFor) => removeSomeWordsOf(service, { conversationId, onlyFor }, limit)),
    ...indexes.map((index) => index.removeSome({ conversationId }, limit) === limit),
  ];
  return more.includes(true);
}
