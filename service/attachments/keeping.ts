/** How long the service keeps a file: as long as a message has it, or somebody has saved it with their history. */
import { rmSync } from "node:fs";
import { join } from "node:path";
import { DAY_MS } from "../../contract/time/durations";
import { conversationTables } from "../conversations/tables";
import type { Service } from "../service";
import { type FileDisk, filesFolder } from "./disk";
import { type FileRecord, fileTables } from "./records";

/** An upload that nobody has gone on with. */
export const UNFINISHED_MS = DAY_MS;
/** A file whose message hasn't come by then isn't waited for. */
const UNUSED_MS = 7 * DAY_MS;
const NEVER = Number.MAX_SAFE_INTEGER;
const CHECKED_AT_ONCE = 20;

export function markComplete(service: Service, { id }: FileRecord): FileRecord {
  const { files, partsOf } = fileTables(service);
  return service.store.together(() => {
    partsOf.removeAll({ uploadId: id });
    return files.update(id, { isComplete: true, checkAt: service.now() + UNUSED_MS });
  });
}

export function saveWithHistory(service: Service, { id }: FileRecord): void {
  fileTables(service).files.update(id, { checkAt: NEVER });
}

export async function removeFile(service: Service, disk: FileDisk, file: FileRecord): Promise<void> {
  const { files, partsOf } = fileTables(service);
  service.store.together(() => {
    partsOf.removeAll({ uploadId: file.id });
    files.remove(file.id);
  });
  await disk.remove(file.id);
}

/** Removes what nothing needs any more. New files pay for it, so it needs no clock of its own. */
export async function removeUnused(service: Service, disk: FileDisk): Promise<void> {
  const { files, filesByCheck } = fileTables(service);
  const now = service.now();
  const due = filesByCheck.list({}, { before: { checkAt: now }, limit: CHECKED_AT_ONCE });
  const unused = due.filter((file) => !file.isComplete || !isInMessage(service, file));
  service.store.together(() => {
    for (const { id } of due) files.update(id, { checkAt: now + UNUSED_MS });
  });
  for (const file of unused) await removeFile(service, disk, file);
}

/** For an account that ends: what it has sent stays with those who got it, and the other files go. */
export function removeUnsent(service: Service, userId: string): void {
  const { filesOf } = fileTables(service);
  const { conversations } = conversationTables(service);
  const isSaved = ({ checkAt, conversationId }: FileRecord) =>
    checkAt === NEVER && conversations.get(conversationId) !== undefined;
  const unsent = filesOf
    .list({ userId })
    .filter((file) => !file.isComplete || !(isSaved(file) || isInMessage(service, file)));
  removeAll(service, unsent);
}

/** For a conversation that ends: nobody could open them any more, not even who has saved them. */
export function removeFilesIn(service: Service, conversationId: string): void {
  removeAll(service, fileTables(service).filesIn.list({ conversationId }));
}

function removeAll(service: Service, removed: readonly FileRecord[]): void {
  const { files, partsOf } = fileTables(service);
  for (const { id } of removed) {
    partsOf.removeAll({ uploadId: id });
    files.remove(id);
  }
  // The bytes go once the records are gone for good: the changes that belong together may still be taken back.
  setImmediate(() => {
    for (const { id } of removed) {
      if (!files.get(id)) rmSync(join(filesFolder(service), id), { recursive: true, force: true });
    }
  });
}

/** The message of a file comes after it, from the same person. */
function isInMessage(service: Service, { id, conversationId, userId, createdAt }: FileRecord): boolean {
  const { historyOfSender } = conversationTables(service);
  const time = { after: { serverTs: createdAt - 1 }, before: { serverTs: createdAt + UNUSED_MS } };
  return [null, userId].some((onlyFor) =>
    historyOfSender
      .list({ conversationId, onlyFor, senderUserId: userId }, time)
      .some(({ payload }) =>
        payload.attachments?.some((file) => file.id === id || file.thumbnail?.id === id),
      ),
  );
}
