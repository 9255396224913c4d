/** What an import would make of a Discord server, item by item. */
import { nameProblem } from "../../../contract/accounts/name-rules";
import type { DiscordItemKind } from "../../../contract/communities/import-records";
import { cutText } from "../../../contract/text/cutting";
import { soundRoleName } from "../../names";
import type { OtherServer } from "./servers";

export interface PlannedItem {
  /** The kind's, and the item's id there. */
  key: string;
  kind: DiscordItemKind;
  name: string;
  action: "create" | "skip";
  note: string | null;
}

/** What the community has already, by kind and name. */
export type Taken = (kind: DiscordItemKind, name: string) => boolean;

export const EXCLUDED = [
  "messages and history",
  "members, their accounts and DMs",
  "bots, webhooks, stickers and events",
] as const;

/**
 * Icon and emoji have no entry, so nameHere doesn't shorten them.
 */
const LONGEST: Partial<Record<DiscordItemKind, number>> = { role: 40, category: 60, channel: 60 };

/** What something of there is called here. */
export function nameHere(kind: DiscordItemKind, name: string): string {
  const sound = kind === "role" ? soundRoleName(name.trim()) : name.trim();
  // The cut can fall right after a space, so the end is trimmed once more. A kind without a limit
  // passes the name's own length.
  const shortened = cutText(sound, LONGEST[kind] ?? sound.length).trimEnd();
  // An emoji called "Glaze" there is "glaze" here, and it's the lower-case form that is checked
  // for being taken.
  return kind === "emoji" ? shortened.toLowerCase() : shortened;
}

/**
 * Changes nothing in the community. Categories stand before channels in the result, which matters
 * to whoever makes the items in this order, since a channel looks for its category when it is
 * made.
 */
export function planImport(server: OtherServer, isTaken: Taken): PlannedItem[] {
  // Kind and name of the items planned so far. Of two emojis called "Glaze" and "glaze", the
  // second meets "emoji glaze" in here and is skipped.
  const planned = new Set<string>();
  const plan = (kind: DiscordItemKind, id: string, name: string, note: string | null = null): PlannedItem => {
    const here = nameHere(kind, name);
    const place = `${kind} ${here}`;
    const obstacle = isTaken(kind, here) || planned.has(place) ? "There is one already." : nameProblem(here);
    // Added even for a skipped item, so a later one with the same name is skipped as well.
    planned.add(place);
    const action = obstacle ? "skip" : "create";
    // The reason for a skip takes the place of the note that was passed in.
    return { key: `${kind}:${id}`, kind, name: here, action, note: obstacle ?? note };
  };
  const skip = (item: PlannedItem, note: string): PlannedItem => ({ ...item, action: "skip", note });
  return [
    ...(server.icon ? [plan("icon", server.id, server.name)] : []),
    ...server.roles.map((role) => {
      const isLeading = role.permissions.includes("ADMINISTRATOR");
      const item = plan("role", role.id, role.name, isLeading ? "Never as an administrator." : null);
      // A bot's role is skipped whatever plan decided, and this note replaces the earlier one.
      return role.isOfBot ? skip(item, "It belongs to a bot.") : item;
    }),
    ...server.categories.flatMap(({ id, name }) => (name === null ? [] : [plan("category", id, name)])),
    ...server.categories.flatMap(({ channels }) =>
      channels.map(({ id, name, isPrivate }) =>
        plan("channel", id, name, isPrivate ? "Private: only you are in it at first." : null),
      ),
    ),
    ...server.emojis.map(({ id, name }) => plan("emoji", id, name)),
  ];
}
