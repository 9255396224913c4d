/** Taking a Discord server's shape over into a community: what the service tells of it, and the rules about it. */
import * as v from "valibot";
import { integer, orNull, record, shownName, shownWords } from "../reading/record";

export const DiscordConnection = record({
  id: v.string(),
  guildId: v.string(),
  guildName: v.string(),
  verifiedAt: v.number(),
  expiresAt: v.number(),
});
export type DiscordConnection = v.InferOutput<typeof DiscordConnection>;

export const DiscordImportOptions = v.object({
  icon: v.boolean(),
  roles: v.boolean(),
  /** Also what each role may do. */
  rolePermissions: v.boolean(),
  channels: v.boolean(),
  emojis: v.boolean(),
});
export type DiscordImportOptions = v.InferOutput<typeof DiscordImportOptions>;

/** In the order in which they are shown. */
export const DISCORD_ITEM_KINDS = ["icon", "role", "category", "channel", "emoji"] as const;
export type DiscordItemKind = (typeof DISCORD_ITEM_KINDS)[number];

const item = {
  key: v.string(),
  kind: v.picklist(DISCORD_ITEM_KINDS),
  name: shownName,
  note: orNull(shownWords),
};

export const DiscordPreview = record({
  guild: record({ id: v.string(), name: shownName, description: orNull(shownWords) }),
  /** The action is "create" or "skip", or what only a newer service knows. */
  items: v.array(record({ ...item, action: v.string() })),
  /** What is never copied. */
  excluded: v.array(v.string()),
});
export type DiscordPreview = v.InferOutput<typeof DiscordPreview>;

/** The status is "pending", "done", "failed" or "skipped", or what only a newer service knows. */
export const DiscordImportItem = record({ ...item, status: v.string() });
export type DiscordImportItem = v.InferOutput<typeof DiscordImportItem>;

export const DiscordImport = record({
  id: v.string(),
  guildId: v.string(),
  guildName: v.string(),
  /** The community that receives it, once that is known. */
  orgId: orNull(v.string()),
  status: v.picklist(["running", "completed", "completed_with_errors", "failed", "interrupted"]),
  error: orNull(v.string()),
  options: DiscordImportOptions,
  counts: record({ total: integer, done: integer, failed: integer, skipped: integer, pending: integer }),
  createdAt: v.number(),
  finishedAt: orNull(v.number()),
});
export type DiscordImport = v.InferOutput<typeof DiscordImport>;

export function isImportFinished({ status }: Pick<DiscordImport, "status">): boolean {
  return status !== "running";
}

const OPTION_OF: Readonly<Record<DiscordItemKind, keyof DiscordImportOptions>> = {
  icon: "icon",
  role: "roles",
  category: "channels",
  channel: "channels",
  emoji: "emojis",
};

/** Those of the kinds that are wanted. */
export function previewItemsFor<Item extends { kind: DiscordItemKind }>(
  items: readonly Item[],
  options: DiscordImportOptions,
): Item[] {
  return items.filter(({ kind }) => options[OPTION_OF[kind]]);
}
