/** The imports as the service keeps them, item by item, so that each goes on where it stopped. */
import type { DiscordImport, DiscordImportItem } from "../../../contract/communities/import-records";
import type { Service } from "../../service";

/**
 * An item starts as pending or skipped. Pending ones become done or failed, and a retry makes
 * failed ones pending again.
 */
export interface ImportItem extends DiscordImportItem {
  status: "pending" | "done" | "failed" | "skipped";
}

export interface ImportRecord
  extends Pick<DiscordImport, "id" | "guildId" | "guildName" | "status" | "error" | "options"> {
  userId: string;
  orgId: string;
  /**
   * Never changed in place: each step stores a new list.
   */
  items: readonly ImportItem[];
  createdAt: number;
  finishedAt: number | null;
}

export function importTable({ store }: Pick<Service, "store">) {
  return store.table<ImportRecord>("discord_imports");
}

/**
 * Leaves out the user and the items and counts the latter instead. Ten items with seven done, one
 * failed and two skipped give a total of 10 and none pending. Both lists of names must keep the
 * same order, since the counts are matched by position.
 */
export function describeImport({ userId: _, items, ...shown }: ImportRecord) {
  const count = (status: ImportItem["status"]) => items.filter((item) => item.status === status).length;
  const [done, failed, skipped, pending] = (["done", "failed", "skipped", "pending"] as const).map(count);
  return { ...shown, counts: { total: items.length, done, failed, skipped, pending } };
}

/** Without its connection, an import can't read on. */
export function interruptImports(service: Service, userId: string, guildId: string): void {
  const imports = importTable(service);
  for (const { id, status, ...running } of imports.listBy("userId", userId)) {
    // Finished imports and those from other servers stay as they are. Items still pending keep
    // that status too.
    if (running.guildId !== guildId || status !== "running") continue;
    const error = "The Discord server was disconnected before everything had come over.";
    imports.update(id, { status: "interrupted", error, finishedAt: service.now() });
  }
}
