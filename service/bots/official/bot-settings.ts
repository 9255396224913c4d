/** Takes what somebody saves of a bot's settings. What they leave as it was isn't held against them. */
import {
  type BotSettings,
  hasBotSettings,
  readBotSettings,
  type SetUpBot,
  withBotDefaults,
} from "../../../contract/bots/official/bot-settings";
import {
  normalizeOfficialBotSettings,
  validateOfficialBotSettings,
} from "../../../contract/bots/official/settings-problems";
import type { OfficialBot, OfficialBotRecord } from "../../bot-records/official-bots";
import type { TicketSettings } from "../../bot-records/tickets";
import { isAdministrative, mayHandOn } from "../../communities/role-powers";
import { ApiFailure } from "../../failure";
import type { Capability } from "../../rights/capabilities";
import { demand, type Standing } from "../../rights/standing";
import { orgTables } from "../../rights/tables";
import type { Service } from "../../service";
import { pickedChannel } from "./setting-up";

/**
 * Turns a partial change of a bot's settings into the values to keep, or throws. keepSettings lays
 * the change over what was saved, validates the whole, and then compares the channels named before
 * and after, so that only new ones are checked against the person's rights. givableRoles does
 * likewise for the reward roles, noting which rights stood behind each. Nothing is stored here;
 * the caller gets both values.
 */
type Settings = OfficialBotRecord["settings"];

/** The members that name a channel to post in. */
const CHANNELS: { readonly [Key in SetUpBot]?: readonly (keyof BotSettings[Key])[] } = {
  welcomer: ["channelId"],
  levels: ["announceChannelId"],
  logger: ["channelId", "memberChannelId"],
  starboard: ["channelId"],
  wordy: ["channelId"],
};

export function channelsOf(key: OfficialBot, settings: Settings): string[] {
  if (key === "tickets") {
    const panels = (settings as Partial<TicketSettings> | null)?.panels ?? [];
    // A null channel becomes an empty list and vanishes in the flattening: a panel with post
    // channel c1 and no log channel gives just c1.
    return panels.flatMap((panel) => [panel.postChannelId ?? [], panel.logChannelId ?? []].flat());
  }
  const members: readonly string[] = hasBotSettings(key) ? (CHANNELS[key] ?? []) : [];
  return members.flatMap((member) => (typeof settings?.[member] === "string" ? settings[member] : []));
}

type Kept = Pick<OfficialBotRecord, "settings" | "givableRoles">;

export function keepSettings(
  service: Service,
  standing: Standing,
  key: OfficialBot,
  before: Partial<Kept>,
  changes: object,
): Kept {
  if (!hasBotSettings(key)) throw new ApiFailure(400, "invalid_request", "That bot has no such settings.");
  // Later spreads win: the defaults, then what was saved, then the change.
  const read = readBotSettings(key, { ...withBotDefaults(key, before.settings ?? null), ...changes });
  const tidy = read && normalizeOfficialBotSettings(key, read);
  const problem = tidy ? validateOfficialBotSettings(key, tidy) : "These settings can't be read.";
  if (!tidy || problem) throw new ApiFailure(400, "invalid_settings", problem ?? "");
  const settings = { ...before.settings, ...tidy };
  const known = channelsOf(key, before.settings ?? null);
  // With c1 saved and both c1 and c2 named now, only c2 is checked, so somebody who couldn't pick
  // c1 can still save the rest.
  for (const id of channelsOf(key, settings)) if (!known.includes(id)) pickedChannel(service, standing, id);
  // The log tells what not everybody may read.
  if (key === "logger" && channelsOf(key, settings).some((id) => !known.includes(id))) {
    // Asked only for a newly named channel: without the right, other settings can still be saved
    // while the log stays where it was.
    demand(standing.rights, "audit.view", "Only people who can see the audit log can have it written down.");
  }
  return { settings, givableRoles: givableRoles(service, standing, settings, before) };
}

/** Bots give what whoever chose it could give. It isn't given any more once it holds something else. */
function givableRoles(
  service: Service,
  standing: Standing,
  settings: object,
  { givableRoles: before = {} }: Partial<Kept>,
): OfficialBotRecord["givableRoles"] {
  const { org, rights } = standing;
  const { roleRewards } = withBotDefaults("levels", settings);
  if (roleRewards.length === 0) return undefined;
  const entries = roleRewards.map(({ roleId }): [string, readonly Capability[]] => {
    // A role already listed keeps the rights noted when it was chosen, whoever saves now.
    // Object.hasOwn keeps inherited names such as constructor from passing as entries.
    if (Object.hasOwn(before, roleId)) return [roleId, before[roleId] ?? []];
    const role = orgTables(service).roles.get(roleId);
    const isGood =
      role?.orgId === org.id &&
      !role.archived &&
      !isAdministrative(role) &&
      rights.has("roles.assign") &&
      mayHandOn(service, standing, role);
    if (isGood) return [roleId, [...rights]];
    const message = "One of the reward roles can't be given by a bot.";
    throw new ApiFailure(403, "bot_role_not_givable", message);
  });
  // Built from the present rewards alone, so a role dropped from them loses its entry and is
  // judged anew if it returns.
  return Object.fromEntries(entries);
}
