/**
 * How long the service keeps a file: as long as a message names it. One that no message has named yet is waited for, or
 * stays because somebody has saved it with their history.
 */
import { rmSync } from "node:fs";
import { join } from "node:path";
import { DAY_MS } from "../../contract/time/durations";
import { endUses, isUsed } from "../conversations/messages/file-uses";
import type { EventRecord } from "../conversations/records";
import { conversationTables } from "../conversations/tables";
import { inPieces } from "../in-pieces";
import type { Service } from "../service";
import { filesFolder } from "./disk";
import { type FileRecord, fileTables } from "./records";

/** An upload that nobody has gone on with. */
export const UNFINISHED_MS = DAY_MS;
/** A file whose message hasn't come by then isn't waited for. */
const UNUSED_MS = 7 * DAY_MS;
const NEVER = Number.MAX_SAFE_INTEGER;
/** Its messages are deleted, and so it is gone for everybody. */
const AT_ONCE = 0;
const PIECE = 50;

export function markComplete(service: Service, { id }: FileRecord): FileRecord {
  const { files, partsOf } = fileTables(service);
  return service.store.together(() => {
    partsOf.removeAll({ uploadId: id });
    return files.update(id, { isComplete: true, checkAt: service.now() + UNUSED_MS });
  });
}

export function isThere({ isComplete, checkAt }: FileRecord): boolean {
  return isComplete && checkAt !== AT_ONCE;
}

export function saveWithHistory(service: Service, { id }: FileRecord): void {
  fileTables(service).files.update(id, { checkAt: NEVER });
}

export function removeFiles(service: Service, removed: readonly FileRecord[]): void {
  const { files, partsOf } = fileTables(service);
  service.store.together(() => {
    for (const { id } of removed) {
      partsOf.removeAll({ uploadId: id });
      files.remove(id);
    }
    // The changes that belong together may still be taken back.
    service.store.afterwards(() => {
      for (const { id } of removed) removeBytes(service, id);
    });
  });
}

function removeBytes(service: Service, id: string): void {
  rmSync(join(filesFolder(service), id), { recursive: true, force: true });
}

/** Removes what nothing needs any more. New files and deleted messages pay for it, so it needs no clock of its own. */
export function removeUnused(service: Service): void {
  if (removeSomeUnused(service)) void removeOld(service);
}

/** Also at the start, where a full disk keeps nobody from reading. */
export function removeOld(service: Service): Promise<void> {
  return inPieces(service, "Removing files", () => removeSomeUnused(service));
}

/** Gives whether there may be more. */
function removeSomeUnused(service: Service): boolean {
  const { files, filesByCheck } = fileTables(service);
  const due = filesByCheck.list({}, { before: { checkAt: service.now() }, limit: PIECE });
  const isNeeded = (file: FileRecord) => file.isComplete && isUsed(service, file);
  service.store.together(() => {
    for (const { id } of due.filter(isNeeded)) files.update(id, { checkAt: NEVER });
    removeFiles(
      service,
      due.filter((file) => !isNeeded(file)),
    );
  });
  return due.length === PIECE;
}

/** For a message that is deleted. Its files go with it, unless another one names them, too. */
export function removeFilesOf(service: Service, message: EventRecord): void {
  const { files } = fileTables(service);
  const { conversationId } = message;
  const unused = endUses(service, message).filter((id) => files.get(id)?.conversationId === conversationId);
  for (const id of unused) files.update(id, { checkAt: AT_ONCE });
  if (unused.length > 0) service.store.afterwards(() => removeUnused(service));
}

/** For an account that ends: what it has sent stays with those who got it, and the other files go. */
export function removeUnsent(service: Service, userId: string): void {
  const { files, filesOf } = fileTables(service);
  const { conversations } = conversationTables(service);
  const now = service.now();
  for (const { id, checkAt, conversationId } of filesOf.list({ userId })) {
    if (checkAt !== NEVER || !conversations.get(conversationId)) files.update(id, { checkAt: now - 1 });
  }
  service.store.afterwards(() => removeUnused(service));
}

/** For a conversation that ends: nobody could open them any more, not even who has saved them. */
export function removeSomeFilesIn(service: Service, conversationId: string): boolean {
  const some = fileTables(service).filesIn.list({ conversationId }, { limit: PIECE });
  removeFiles(service, some);
  return some.length === PIECE;
}
