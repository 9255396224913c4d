/** Makes one item of a Discord server in a community, with no more power than its importer has there. */
import type { DiscordItemKind } from "../../../contract/communities/import-records";
import { createChannel } from "../../communities/channels";
import { createCategory } from "../../communities/layout";
import { mayGive } from "../../communities/role-powers";
import { createRole } from "../../communities/roles";
import { addExpression } from "../../expressions/expressions";
import { ApiFailure } from "../../failure";
import { keepPicture, nextRevision } from "../../pictures";
import { log } from "../../rights/activity-log";
import type { Capability } from "../../rights/capabilities";
import { announceOrg } from "../../rights/org-members";
import { demand, type Standing } from "../../rights/standing";
import { orgTables } from "../../rights/tables";
import { newId } from "../../secrets";
import type { Service } from "../../service";
import type { ImportRecord } from "./import-records";
import { nameHere } from "./plan";
import type { OtherServer } from "./servers";

/** What the roles of there may do here. Nobody becomes an administrator by an import. */
const CAPABILITIES: Readonly<Record<string, readonly Capability[]>> = {
  CREATE_INSTANT_INVITE: ["members.invite"],
  KICK_MEMBERS: ["members.remove"],
  BAN_MEMBERS: ["members.ban"],
  MODERATE_MEMBERS: ["members.timeout"],
  MANAGE_NICKNAMES: ["members.nicknames"],
  MANAGE_CHANNELS: ["channels.create", "channels.manage"],
  MANAGE_MESSAGES: ["messages.manage"],
  MANAGE_THREADS: ["threads.manage"],
  MENTION_EVERYONE: ["messages.mention_all"],
  MUTE_MEMBERS: ["voice.mute_members"],
  MOVE_MEMBERS: ["voice.move_members"],
  VIEW_AUDIT_LOG: ["audit.view"],
};

/**
 * What a maker needs besides the item's id: the importer's standing in the community here, the
 * server there, and the options of the import.
 */
export interface Place {
  standing: Standing;
  server: OtherServer;
  options: ImportRecord["options"];
}

/**
 * A maker returns nothing and reports failure by throwing, so the caller has to catch around each
 * item if the others are to go on.
 */
type Maker = (service: Service, place: Place, id: string) => void;

/** Each fails with a sentence for whoever reads how the import went. */
export const MAKERS: Readonly<Record<DiscordItemKind, Maker>> = {
  icon: (service, { standing: { org, rights, userId }, server }) => {
    // Neither keepPicture nor the table update is handed the importer's rights, so the right has
    // to be demanded first.
    demand(rights, "workspace.edit", "Only owners and admins can change the community.");
    if (!server.icon) throw lost();
    keepPicture(service, org.id, "face", server.icon);
    // Comes after the picture is kept: if keeping it throws, the community's record still has its
    // old revision.
    orgTables(service).orgs.update(org.id, { photoRev: nextRevision(service, org.photoRev) });
    log(service, org.id, userId, { action: "org.photo" });
    announceOrg(service, org.id);
  },

  role: (service, { standing, server, options }, id) => {
    const role = server.roles.find((known) => known.id === id);
    if (!role) throw lost();
    // A key without an entry in CAPABILITIES, such as ADMINISTRATOR or CONNECT, gives nothing, and
    // MANAGE_CHANNELS gives two. KICK_MEMBERS with VIEW_AUDIT_LOG becomes members.remove and
    // audit.view. Without the option, the role is made with no permissions.
    const given = options.rolePermissions ? role.permissions.flatMap((key) => CAPABILITIES[key] ?? []) : [];
    // Each capability is asked about alone, so one that the importer may not give is dropped and
    // the role still gets the others.
    const permissions = given.filter((key) => mayGive(standing, null, { permissions: [key], denies: [] }));
    createRole(service, standing, newId("rol"), {
      name: nameHere("role", role.name),
      color: role.color,
      permissions,
    });
  },

  category: (service, { standing, server }, id) => {
    const name = server.categories.find((known) => known.id === id)?.name;
    // This also stops the nameless category, which only holds the channels above all others and
    // has nothing to be made from.
    if (!name) throw lost();
    createCategory(service, standing, newId("cat"), nameHere("category", name));
  },

  channel: (service, { standing, server }, id) => {
    // Channels are kept inside their categories, so the one that holds the channel is found first.
    // It's needed again for categoryId.
    const category = server.categories.find(({ channels }) => channels.some((known) => known.id === id));
    const channel = category?.channels.find((known) => known.id === id);
    if (!channel) throw lost();
    const { name, type, topic = null, isPrivate = false } = channel;
    // Privacy goes before type: a private announcement channel becomes PRIVATE, an open one
    // ANNOUNCEMENT. Voice and forum channels count as PUBLIC here, and their type is carried by
    // voice and format.
    const openKind = type === "announcement" ? "ANNOUNCEMENT" : "PUBLIC";
    // The category is looked up by name at this moment, so categories have to be made before their
    // channels. A channel whose category isn't here gets null.
    createChannel(service, standing, newId("chn"), {
      name: nameHere("channel", name),
      topic,
      kind: isPrivate ? "PRIVATE" : openKind,
      voice: type === "voice",
      format: type === "forum" ? "forum" : "text",
      autoJoin: !isPrivate,
      categoryId: category?.name ? categoryNamed(service, standing, category.name) : null,
    });
  },

  emoji: (service, { standing, server }, id) => {
    // addExpression is told who the creator is but not what they may do, so the right is demanded
    // here.
    demand(standing.rights, "expressions.manage", "You can't change this community's emoji and stickers.");
    const emoji = server.emojis.find((known) => known.id === id);
    // Covers both an emoji that is no longer listed and one that is listed with a null picture.
    if (!emoji?.picture) throw lost();
    const named = { orgId: standing.org.id, kind: "emoji", name: nameHere("emoji", emoji.name) } as const;
    addExpression(service, { ...named, createdBy: standing.userId }, emoji.picture);
  },
};

/**
 * Returned rather than thrown, so that the throw stands in the caller and TypeScript knows
 * afterwards that the item exists.
 */
function lost(): ApiFailure {
  return new ApiFailure(404, "not_found", "Discord doesn't have it any more.");
}

/** The one that came over before, or that was there already. */
function categoryNamed(service: Service, { org }: Standing, name: string): string | null {
  const known = orgTables(service).categories.listBy("orgId", org.id);
  // Names are compared in the form that nameHere gives them, because categories from an import are
  // stored that way. Upper and lower case count as different, and the first match wins.
  return known.find((category) => category.name === nameHere("category", name))?.id ?? null;
}
