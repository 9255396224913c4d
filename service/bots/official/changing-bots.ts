/** Turns the service's own bots on and off in a community, and gives them names and settings. */
import {
  isOn,
  type OfficialBot,
  type OfficialBotRecord,
  officialBot,
  officialBotTable,
} from "../../bot-records/official-bots";
import { joinOrg } from "../../communities/membership";
import { ApiFailure, unlessRefused } from "../../failure";
import { announcePerson } from "../../people/announce";
import { changeProfile, profileOf } from "../../people/records";
import { log } from "../../rights/activity-log";
import { announceOrg, leaveOrg } from "../../rights/org-members";
import { isBanned } from "../../rights/sanctions";
import type { Standing } from "../../rights/standing";
import type { Service } from "../../service";
import { addBotUser } from "../bot-users";
import { channelsOf, keepSettings } from "./bot-settings";
import { CATALOGUE, unavailableReason } from "./catalogue";
import { enterChannel } from "./setting-up";
import { keepStandardPicture } from "./standard-picture";
import { keepTicketSettings } from "./ticket-settings";

/**
 * Changes one of the service's own bots in one community. changeOfficialBot runs up to three steps
 * in one store transaction: settings, then on or off, then the name. The steps read the bot's
 * record afresh and write it through keep, which merges into what is stored or into a blank record
 * from newBot, so a later step sees what an earlier one wrote. Turning on makes the bot's user if
 * it has none, joins it to the community and enters the channels that its settings name. Turning
 * off takes that user out but leaves the record, ready for the next time.
 */
export interface BotChanges {
  enabled?: boolean;
  /** Only the members that change. */
  settings?: object;
  look?: { name: string | null };
}

/** All of it, or nothing. Settings come first, so that a bot begins with them. */
export function changeOfficialBot(
  service: Service,
  standing: Standing,
  key: OfficialBot,
  { enabled, settings, look }: BotChanges,
): OfficialBotRecord {
  // Stands before every step, so a bot that is unavailable here can't be turned off or renamed
  // through this call either.
  checkAvailable(service, key);
  return service.store.together(() => {
    if (settings) saveSettings(service, standing, key, settings);
    // Undefined leaves the bot as it is; only an explicit false turns it off.
    if (enabled !== undefined) (enabled ? turnOn : turnOff)(service, standing, key);
    // An empty name becomes null, which brings back the catalogue's name. Since rename refuses
    // while the bot is off, enabled: true with a look works in one request, and enabled: false
    // with a look fails as a whole.
    if (look) rename(service, standing, key, look.name || null);
    return keep(service, standing, key, {});
  });
}

export function isOff(): ApiFailure {
  return new ApiFailure(409, "official_bot_off", "Turn the bot on first.");
}

/**
 * The id joins community and key, so there is one record for each bot in a community and a second
 * put replaces the first.
 */
export function newBot(orgId: string, key: OfficialBot): OfficialBotRecord {
  return { id: `${orgId}:${key}`, orgId, key, userId: null, name: null, settings: null, updatedAt: 0 };
}

export function keep(
  service: Service,
  { org }: Standing,
  key: OfficialBot,
  changes: Partial<OfficialBotRecord>,
): OfficialBotRecord {
  // Later spreads win: changes override what is stored, and members that they leave out survive.
  const known = officialBot(service, org.id, key) ?? newBot(org.id, key);
  return officialBotTable(service).put({ ...known, ...changes, updatedAt: service.now() });
}

export function turnedOn(service: Service, { org }: Standing, key: OfficialBot) {
  const bot = officialBot(service, org.id, key);
  if (isOn(service, bot)) return bot;
  throw isOff();
}

function checkAvailable(service: Service, key: OfficialBot): void {
  const reason = unavailableReason(service, key);
  if (reason === null) return;
  const message = `${CATALOGUE[key].name} isn't available here: ${reason}.`;
  throw new ApiFailure(409, "official_bot_unavailable", message);
}

/** Writes it down, and tells whoever looks at the bots. */
export function noteChange(
  service: Service,
  { org, userId }: Standing,
  key: OfficialBot,
  what: string,
): void {
  log(service, org.id, userId, { action: "org.bot", detail: `${CATALOGUE[key].name} · ${what}` });
  // Somebody else may be setting it up as well.
  announceOrg(service, org.id);
}

function saveSettings(service: Service, standing: Standing, key: OfficialBot, changes: object): void {
  const before = officialBot(service, standing.org.id, key);
  const kept =
    key === "tickets"
      ? { settings: keepTicketSettings(service, standing, changes) }
      : keepSettings(service, standing, key, before ?? {}, changes);
  // Taken from the settings before the save; afterwards there would be nothing left to compare
  // with.
  const known = channelsOf(key, before?.settings ?? null);
  // Just the channels that are new get entered: with a and b before, and b and c now, only c. A
  // refusal isn't caught here as it is in turnOn, so the change of settings fails with it.
  const named = channelsOf(key, kept.settings).filter((id) => !known.includes(id));
  const bot = keep(service, standing, key, kept);
  if (isOn(service, bot)) for (const id of named) enterChannel(service, standing, bot.userId, id);
  noteChange(service, standing, key, "new settings");
}

function turnOn(service: Service, standing: Standing, key: OfficialBot): void {
  const { org } = standing;
  const known = officialBot(service, org.id, key);
  if (isOn(service, known)) return;
  if (known?.userId && isBanned(service, "bans", org.id, known.userId)) {
    throw new ApiFailure(403, "banned", "This bot is banned here. Unban it from the member list first.");
  }
  // A bot that was on before gets its old user back, so the ban check above and its earlier
  // messages concern the same user.
  const userId = known?.userId ?? addBotUser(service, known?.name ?? CATALOGUE[key].name).id;
  // A picture that is already there stays, also when the bot is turned on again.
  if (profileOf(service, userId).photoRev === null) {
    changeProfile(service, userId, { photoRev: keepStandardPicture(service, userId, key) });
  }
  joinOrg(service, org, { userId });
  const { settings } = keep(service, standing, key, { userId });
  // A channel may have gone since it was picked, or be closed to this person. The bot's own check tells of it.
  for (const id of channelsOf(key, settings))
    unlessRefused(() => enterChannel(service, standing, userId, id));
  noteChange(service, standing, key, "on");
}

function turnOff(service: Service, standing: Standing, key: OfficialBot): void {
  const { org } = standing;
  const bot = officialBot(service, org.id, key);
  if (!isOn(service, bot)) return;
  leaveOrg(service, org.id, bot.userId);
  noteChange(service, standing, key, "off");
}

function rename(service: Service, standing: Standing, key: OfficialBot, name: string | null): void {
  // Throws while the bot is off, so from here on there is a user to rename.
  const { userId } = turnedOn(service, standing, key);
  keep(service, standing, key, { name });
  service.users.update(userId, { displayName: name ?? CATALOGUE[key].name });
  noteChange(service, standing, key, "new name");
  announcePerson(service, userId);
}
