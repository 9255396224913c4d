/** Which messages name which files. A file is there for them, however old they are and whatever clock dated them. */
import type { Service } from "../../service";
import type { EventRecord } from "../records";
import { conversationTables } from "../tables";

/** How far the messages of earlier versions, which noted no uses, have been read. */
interface LearnedRecord {
  id: string;
  upTo: number;
  isDone: boolean;
}

function learnedTable({ store }: Service) {
  return store.table<LearnedRecord>("learned-file-uses");
}

function filesNamedBy({ payload }: Pick<EventRecord, "payload">): string[] {
  return (payload.attachments ?? []).flatMap(({ id, thumbnail }) => (thumbnail ? [id, thumbnail.id] : [id]));
}

export function noteUses(service: Pick<Service, "store">, message: EventRecord): void {
  const { fileUses } = conversationTables(service);
  const { id: messageId, conversationId } = message;
  for (const fileId of filesNamedBy(message))
    fileUses.put({ id: `${fileId} ${messageId}`, fileId, conversationId });
}

/** Gives the files that the message was the last to name. */
export function endUses(service: Service, message: EventRecord): string[] {
  const { fileUses } = conversationTables(service);
  const named = filesNamedBy(message);
  for (const fileId of named) fileUses.remove(`${fileId} ${message.id}`);
  return named.filter((id) => !isUsed(service, { id, conversationId: message.conversationId }));
}

/** Nobody reads a file through another conversation than its own, so naming it there doesn't keep it. */
export function isUsed(service: Service, file: { id: string; conversationId: string }): boolean {
  const { id: fileId, conversationId } = file;
  return conversationTables(service).usesOfFile.count({ fileId, conversationId }) > 0;
}

const LEARNED = "all";
const PORTION = 2000;

/** Until then, a file that nothing seems to use may be that of an earlier message. */
export function areUsesKnown(service: Service): boolean {
  return learnedTable(service).get(LEARNED)?.isDone === true;
}

/** Gives whether there are more messages to read. */
export function learnSomeUses(service: Service): boolean {
  const learned = learnedTable(service);
  const { upTo = 0, isDone = false } = learned.get(LEARNED) ?? {};
  if (isDone) return false;
  const { records, end } = conversationTables(service).messages.readOn(upTo, PORTION, '"attachments":[{');
  service.store.together(() => {
    for (const message of records) noteUses(service, message);
    learned.put({ id: LEARNED, upTo: end ?? upTo, isDone: end === null });
  });
  return end !== null;
}
