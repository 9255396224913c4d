/** Which messages name which files. A file is there for them, however old they are and whatever clock dated them. */
import type { Service } from "../../service";
import type { EventRecord } from "../records";
import { conversationTables } from "../tables";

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
