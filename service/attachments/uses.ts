/** Which messages name which files. A file is there for them, however old they are and whatever clock dated them. */
import type { EventRecord, MessageRecord } from "../conversations/records";
import type { Service } from "../service";
import { tableSet } from "../store/table-set";

interface UseRecord {
  /** The file's and the message's. */
  id: string;
  fileId: string;
  conversationId: string;
}

/** How far the messages of earlier versions, which noted no uses, have been read. */
interface LearnedRecord {
  id: string;
  upTo: number;
  isDone: boolean;
}

const tablesOfUses = tableSet((store) => {
  const uses = store.largeTable<UseRecord>("fileUses");
  return {
    uses,
    usesOf: uses.index("fileId"),
    usesIn: uses.index("conversationId"),
    learned: store.table<LearnedRecord>("learned-file-uses"),
    messages: store.largeTable<MessageRecord>("messages"),
  };
});

export function filesNamedBy({ payload }: Pick<EventRecord, "payload">): string[] {
  return (payload.attachments ?? []).flatMap(({ id, thumbnail }) => (thumbnail ? [id, thumbnail.id] : [id]));
}

export function noteUses(service: Pick<Service, "store">, message: EventRecord): void {
  const { uses } = tablesOfUses(service);
  const { id: messageId, conversationId } = message;
  for (const fileId of filesNamedBy(message))
    uses.put({ id: `${fileId} ${messageId}`, fileId, conversationId });
}

/** Gives the files that the message was the last to name. */
export function endUses(service: Service, message: EventRecord): string[] {
  const { uses } = tablesOfUses(service);
  const named = filesNamedBy(message);
  for (const fileId of named) uses.remove(`${fileId} ${message.id}`);
  return named.filter((fileId) => !isUsed(service, fileId));
}

export function isUsed(service: Service, fileId: string): boolean {
  return tablesOfUses(service).usesOf.count({ fileId }) > 0;
}

/** For a conversation that ends. Gives whether there may be more. */
export function endSomeUsesIn(service: Service, conversationId: string, limit: number): boolean {
  return tablesOfUses(service).usesIn.removeSome({ conversationId }, limit) === limit;
}

const LEARNED = "all";
const PORTION = 2000;

/** Until then, a file that nothing seems to use may be that of an earlier message. */
export function areUsesKnown(service: Service): boolean {
  return tablesOfUses(service).learned.get(LEARNED)?.isDone === true;
}

export function learnUses(service: Service): Promise<void> {
  const { learned, messages } = tablesOfUses(service);
  return service.store.inPieces(() => {
    const { upTo = 0, isDone = false } = learned.get(LEARNED) ?? {};
    if (isDone) return false;
    const portion = messages.readOn(upTo, PORTION, '"attachments":[{');
    service.store.together(() => {
      for (const message of portion.records) noteUses(service, message);
      learned.put({ id: LEARNED, upTo: portion.end ?? upTo, isDone: portion.end === null });
    });
    return portion.end !== null;
  });
}
