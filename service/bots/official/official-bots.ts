/** The service's own bots as communities look at them and change them. */
import * as v from "valibot";
import { validateLookName } from "../../../contract/bots/official/settings-problems";
import { signedInUser } from "../../accounts/sessions";
import {
  isOn,
  OFFICIAL_BOTS,
  type OfficialBot,
  type OfficialBotRecord,
  officialBot,
} from "../../bot-records/official-bots";
import { ticketSettings } from "../../bot-records/tickets";
import { ApiFailure } from "../../failure";
import type { Call } from "../../http";
import { baseRev, checkBase, revisionOf } from "../../list-revisions";
import { nameOrBlank } from "../../names";
import { announcePerson } from "../../people/announce";
import { changeProfile, profileOf } from "../../people/records";
import { keepPicture, nextRevision } from "../../pictures";
import { standingIn } from "../../rights/standing";
import type { Routes } from "../../router";
import type { Service } from "../../service";
import { botAtWork } from "./at-work";
import { CATALOGUE, describeCatalogue, unavailableReason } from "./catalogue";
import { changeOfficialBot, isOff, keep, newBot, noteChange, turnedOn } from "./changing-bots";
import { mayEdit } from "./setting-up";
import { keepStandardPicture, STANDARD } from "./standard-picture";
import { greet } from "./welcomer";

const LARGEST_PICTURE = 512 * 1024;

const lookName = v.pipe(
  nameOrBlank,
  v.check((name) => validateLookName(name) === null),
);
const changesBody = v.object({
  enabled: v.optional(v.boolean()),
  settings: v.optional(v.record(v.string(), v.unknown())),
  look: v.optional(v.object({ name: v.nullable(lookName) })),
  baseRev,
});

export function officialBotRoutes(service: Service): Routes {
  const place = "/v1/orgs/:org/official-bots";
  const changePicture = (call: Call, change: (userId: string, before: number | null) => number) => {
    const standing = mayEdit(service, call);
    const key = keyIn(call);
    const { userId } = turnedOn(service, standing, key);
    const changed = service.store.together(() => {
      changeProfile(service, userId, { photoRev: change(userId, profileOf(service, userId).photoRev) });
      noteChange(service, standing, key, "new picture");
      return keep(service, standing, key, {});
    });
    announcePerson(service, userId);
    return { bot: describe(service, changed, true) };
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
      const bots = OFFICIAL_BOTS.map((key) => describe(service, botIn(service, org.id, key), canEdit));
      return { canEdit, bots };
    },

    [`PUT ${place}/:key`]: async (call) => {
      const { baseRev, ...changes } = await call.json(changesBody);
      const standing = mayEdit(service, call);
      const key = keyIn(call);
      if (changes.settings) checkBase(baseRev, settingsOf(service, botIn(service, standing.org.id, key)));
      const changed = changeOfficialBot(service, standing, key, changes);
      return { bot: describe(service, changed, true) };
    },

    [`PUT ${place}/:key/avatar`]: async (call) => {
      const bytes = await call.bytes(LARGEST_PICTURE);
      return changePicture(call, (userId, before) => {
        keepPicture(service, userId, "face", bytes);
        return nextRevision(service, before);
      });
    },

    [`DELETE ${place}/:key/avatar`]: (call) =>
      changePicture(call, (userId) => keepStandardPicture(service, userId, keyIn(call))),

    [`POST ${place}/welcomer/test`]: (call) => {
      const standing = mayEdit(service, call);
      const bot = botAtWork(service, standing.org.id, "welcomer");
      if (!bot) throw isOff();
      const { id: messageId, conversationId: channelId } = greet(bot, standing.userId);
      return { messageId, channelId };
    },
  };
}

export function keyIn(call: Call): OfficialBot {
  const key = OFFICIAL_BOTS.find((known) => known === call.param("key"));
  if (key) return key;
  throw new ApiFailure(404, "not_found", "There is no such bot.");
}

function botIn(service: Service, orgId: string, key: OfficialBot): OfficialBotRecord {
  return officialBot(service, orgId, key) ?? newBot(orgId, key);
}

function settingsOf(service: Service, { key, orgId, settings }: OfficialBotRecord): object | null {
  return key === "tickets" ? ticketSettings(service, orgId) : settings;
}

/** How it is set up concerns only those who do that. */
function describe(service: Service, bot: OfficialBotRecord, canEdit: boolean) {
  const { key, userId, name, updatedAt } = bot;
  const reason = unavailableReason(service, key);
  const settings = settingsOf(service, bot);
  const photoRev = userId === null ? null : profileOf(service, userId).photoRev;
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
      photoRev: photoRev === STANDARD ? null : photoRev,
    },
    settings: canEdit ? settings : null,
    settingsRev: canEdit ? revisionOf(settings) : null,
    updatedAt: updatedAt || null,
  };
}
