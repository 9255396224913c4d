/** Turning the service's own bots on and off in a community, and giving them a look and settings. */
import * as v from "valibot";
import { validateLookName } from "../../../src/bots/official/settings-problems";
import { signedInUser } from "../../accounts/sessions";
import {
  isOn,
  OFFICIAL_BOTS,
  type OfficialBot,
  type OfficialBotRecord,
  officialBot,
  officialBotTable,
} from "../../bot-records/official-bots";
import { ticketSettings } from "../../bot-records/tickets";
import { joinOrg } from "../../communities/membership";
import { ApiFailure } from "../../failure";
import type { Call } from "../../http";
import { nameOrBlank } from "../../names";
import { demandRoom } from "../../org-limits";
import { announcePerson } from "../../people/announce";
import { changeProfile, profileOf } from "../../people/records";
import { keepPicture, nextRevision, removePicture } from "../../pictures";
import { log } from "../../rights/activity-log";
import { announceOrg, leaveOrg } from "../../rights/org-members";
import { isBanned } from "../../rights/sanctions";
import { type Standing, standingIn } from "../../rights/standing";
import { orgTables } from "../../rights/tables";
import type { Routes } from "../../router";
import type { Service } from "../../service";
import { addBotUser } from "../bot-users";
import { botAtWork } from "./at-work";
import { channelsOf, keepSettings } from "./bot-settings";
import { CATALOGUE, describeCatalogue, unavailableReason } from "./catalogue";
import { enterChannel, mayEdit } from "./setting-up";
import { keepTicketSettings } from "./ticket-settings";
import { greet } from "./welcomer";

const LARGEST_PICTURE = 512 * 1024;
const TESTS = { times: 10, withinMs: 60_000 };

const lookName = v.pipe(
  nameOrBlank,
  v.check((name) => validateLookName(name) === null),
);
const changesBody = v.object({
  enabled: v.optional(v.boolean()),
  settings: v.optional(v.record(v.string(), v.unknown())),
  look: v.optional(v.object({ name: v.nullable(lookName) })),
});

export function officialBotRoutes(service: Service): Routes {
  const place = "/v1/orgs/:org/official-bots";
  const changePicture = (call: Call, change: (userId: string, before: number | null) => number | null) => {
    const standing = mayEdit(service, call);
    const { userId } = turnedOn(service, standing, keyIn(call));
    changeProfile(service, userId, { photoRev: change(userId, profileOf(service, userId).photoRev) });
    announcePerson(service, userId);
    return { bot: describe(service, keep(service, standing, keyIn(call), {}), true) };
  };
  return {
    "GET /v1/official-bots": (call) => {
      signedInUser(service, call);
      return { bots: describeCatalogue(service) };
    },

    [`GET ${place}`]: (call) => {
      const { user } = signedInUser(service, call);
      const { org, rights } = standingIn(service, call.param("org"), user.id);
      const canEdit = rights.has("workspace.edit");
      const bots = OFFICIAL_BOTS.map((key) => officialBot(service, org.id, key) ?? newBot(org.id, key));
      return { canEdit, bots: bots.map((bot) => describe(service, bot, canEdit)) };
    },

    [`PUT ${place}/:key`]: async (call) => {
      const changes = await call.json(changesBody);
      return {
        bot: describe(
          service,
          changeOfficialBot(service, mayEdit(service, call), keyIn(call), changes),
          true,
        ),
      };
    },

    [`PUT ${place}/:key/avatar`]: async (call) => {
      const bytes = await call.bytes(LARGEST_PICTURE);
      return changePicture(call, (userId, before) => {
        keepPicture(service, userId, bytes);
        return nextRevision(service, before);
      });
    },

    [`DELETE ${place}/:key/avatar`]: (call) =>
      changePicture(call, (userId) => {
        removePicture(service, userId);
        return null;
      }),

    [`POST ${place}/welcomer/test`]: (call) => {
      const standing = mayEdit(service, call);
      service.limits.attempt(`test welcomer ${standing.userId}`, TESTS);
      turnedOn(service, standing, "welcomer");
      const bot = botAtWork(service, standing.org.id, "welcomer");
      if (!bot) throw isOff();
      const { id: messageId, conversationId: channelId } = greet(bot, standing.userId);
      return { messageId, channelId };
    },
  };
}

/** All of it, or nothing. Settings come first, so that a bot begins with them. */
export function changeOfficialBot(
  service: Service,
  standing: Standing,
  key: OfficialBot,
  { enabled, settings, look }: v.InferOutput<typeof changesBody>,
): OfficialBotRecord {
  checkAvailable(service, key);
  return service.store.together(() => {
    if (settings) saveSettings(service, standing, key, settings);
    if (enabled !== undefined) (enabled ? turnOn : turnOff)(service, standing, key);
    if (look) rename(service, standing, key, look.name || null);
    return keep(service, standing, key, {});
  });
}

function isOff(): ApiFailure {
  return new ApiFailure(409, "official_bot_off", "Turn the bot on first.");
}

export function keyIn(call: Call): OfficialBot {
  const key = OFFICIAL_BOTS.find((known) => known === call.param("key"));
  if (key) return key;
  throw new ApiFailure(404, "not_found", "There is no such bot.");
}

function newBot(orgId: string, key: OfficialBot): OfficialBotRecord {
  return { id: `${orgId}:${key}`, orgId, key, userId: null, name: null, settings: null, updatedAt: 0 };
}

function keep(
  service: Service,
  { org }: Standing,
  key: OfficialBot,
  changes: Partial<OfficialBotRecord>,
): OfficialBotRecord {
  const known = officialBot(service, org.id, key) ?? newBot(org.id, key);
  return officialBotTable(service).put({ ...known, ...changes, updatedAt: service.now() });
}

function turnedOn(service: Service, { org }: Standing, key: OfficialBot) {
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

function note(service: Service, { org, userId }: Standing, key: OfficialBot, what: string): void {
  log(service, org.id, userId, { action: "org.bot", detail: `${CATALOGUE[key].name} · ${what}` });
}

function saveSettings(service: Service, standing: Standing, key: OfficialBot, changes: object): void {
  const before = officialBot(service, standing.org.id, key);
  const kept =
    key === "tickets"
      ? { settings: keepTicketSettings(service, standing, changes) }
      : keepSettings(service, standing, key, before ?? {}, changes);
  const known = channelsOf(key, before?.settings ?? null);
  const named = channelsOf(key, kept.settings).filter((id) => !known.includes(id));
  service.store.together(() => {
    const bot = keep(service, standing, key, kept);
    if (isOn(service, bot)) for (const id of named) enterChannel(service, standing, bot.userId, id);
    note(service, standing, key, "new settings");
  });
  if (key === "tickets") announceOrg(service, standing.org.id);
}

function turnOn(service: Service, standing: Standing, key: OfficialBot): void {
  const { org } = standing;
  const known = officialBot(service, org.id, key);
  if (isOn(service, known)) return;
  if (known?.userId && isBanned(service, "bans", org.id, known.userId)) {
    throw new ApiFailure(403, "banned", "This bot is banned here. Unban it from the member list first.");
  }
  const { membersOf } = orgTables(service);
  demandRoom(service, org.id, "members", { used: () => membersOf.count({ orgId: org.id }) });
  service.store.together(() => {
    const userId = known?.userId ?? addBotUser(service, known?.name ?? CATALOGUE[key].name).id;
    joinOrg(service, org, { userId });
    const { settings } = keep(service, standing, key, { userId });
    for (const id of channelsOf(key, settings)) tryToEnter(service, standing, userId, id);
    note(service, standing, key, "on");
  });
  announceOrg(service, org.id);
}

/** The channel may have gone since it was picked, or be closed to this person. The bot's own check tells of it. */
function tryToEnter(service: Service, standing: Standing, botId: string, channelId: string): void {
  try {
    enterChannel(service, standing, botId, channelId);
  } catch (error) {
    if (!(error instanceof ApiFailure)) throw error;
  }
}

function turnOff(service: Service, standing: Standing, key: OfficialBot): void {
  const { org } = standing;
  const bot = officialBot(service, org.id, key);
  if (!isOn(service, bot)) return;
  service.store.together(() => {
    leaveOrg(service, org.id, bot.userId);
    note(service, standing, key, "off");
  });
  announceOrg(service, org.id);
}

function rename(service: Service, standing: Standing, key: OfficialBot, name: string | null): void {
  const { userId } = turnedOn(service, standing, key);
  service.store.together(() => {
    keep(service, standing, key, { name });
    service.users.update(userId, { displayName: name ?? CATALOGUE[key].name });
  });
  announcePerson(service, userId);
}

/** How it is set up concerns only those who do that. */
function describe(service: Service, bot: OfficialBotRecord, canEdit: boolean) {
  const { key, orgId, userId, name, updatedAt } = bot;
  const reason = unavailableReason(service, key);
  const settings = key === "tickets" ? ticketSettings(service, orgId) : bot.settings;
  return {
    key,
    name: CATALOGUE[key].name,
    available: reason === null,
    unavailableReason: reason,
    enabled: isOn(service, bot),
    userId,
    look: {
      name,
      displayName: name ?? CATALOGUE[key].name,
      photoRev: userId === null ? null : profileOf(service, userId).photoRev,
    },
    settings: canEdit ? settings : null,
    updatedAt: updatedAt || null,
  };
}
