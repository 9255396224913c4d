/** How a community takes tickets. The bot for them keeps more of it than services without one. */
import * as v from "valibot";
import { TICKETS_LIMITS } from "../../../contract/bots/ticket-rules";
import { integer, orNull, record, shownName } from "../../../contract/reading/record";
import { refreshCommunities } from "../../application/engine/connection/places";
import type { Engine } from "../../application/engine/engine";
import { hasServerFeature } from "../../application/state/server-features";
import { serviceCache } from "../../application/state/service-cache";
import { jsonEqual } from "../../application/ui/settings/json-equal";
import { fetchCommunityOfficialBots, updateOfficialBot } from "../official/official-bots-api";
import { fetchTicketConfig, saveTicketConfig } from "./tickets-api";

/**
 * An id that may be null, as when no category or log channel is chosen.
 */
const idOrNone = orNull(v.string());

const BotPanel = record({
  id: v.string(),
  name: shownName,
  postChannelId: idOrNone,
  categoryId: idOrNone,
  logChannelId: idOrNone,
  supportRoleId: idOrNone,
  welcomeMessage: orNull(v.string()),
  postedMessageId: idOrNone,
});

/**
 * The shape that loadFromBot demands of the bot's settings. Settings without transcripts read as
 * false; any other missing field fails the whole parse.
 */
const TicketsConfig = record({
  maxOpenPerPerson: integer,
  panels: v.array(BotPanel),
  transcripts: v.optional(v.boolean(), false),
});

/** A kind of ticket. One that isn't saved yet has no id. */
export type TicketPanelForm = Omit<v.InferOutput<typeof BotPanel>, "id"> & { id?: string };

export interface TicketsForm {
  maxOpenPerPerson: number;
  panels: readonly TicketPanelForm[];
  transcripts: boolean;
}

/**
 * What is stored, as loaded. viaBot records which of the two ways it came by, and
 * saveTicketsConfig saves by the same one.
 */
export interface TicketsSettings extends TicketsForm {
  enabled: boolean;
  viaBot: boolean;
  panelLimit: number;
  /** Sent back with a change: the service refuses one that began before somebody else's. */
  rev?: string;
}

/**
 * The blank form. loadTheOlderWay also lays it under each panel, so that fields which that service
 * doesn't have are null and not undefined.
 */
export const NEW_PANEL: TicketPanelForm = {
  name: "",
  postChannelId: null,
  categoryId: null,
  logChannelId: null,
  supportRoleId: null,
  welcomeMessage: null,
  postedMessageId: null,
};

/**
 * Null from the bot means that the older way is tried. A failed request isn't null: it rejects the
 * load, with no second attempt.
 */
async function loadTicketsConfig(engine: Engine, orgId: string): Promise<TicketsSettings> {
  return (await loadFromBot(engine, orgId)) ?? loadTheOlderWay(engine, orgId);
}

async function loadFromBot(engine: Engine, orgId: string): Promise<TicketsSettings | null> {
  if (!hasServerFeature(engine.state.get(), "community-bots")) return null;
  const { bots } = await fetchCommunityOfficialBots(engine, orgId);
  const bot = bots.find(({ key }) => key === "tickets");
  // Without a bot of that key, undefined is parsed and fails, so a missing bot and unreadable
  // settings both end in null below.
  const config = v.safeParse(TicketsConfig, bot?.settings);
  if (!bot?.available || !config.success) return null;
  const { enabled, settingsRev: rev } = bot;
  return { ...config.output, enabled, viaBot: true, panelLimit: TICKETS_LIMITS.panels, rev };
}

async function loadTheOlderWay(engine: Engine, orgId: string): Promise<TicketsSettings> {
  const { enabled, maxOpenPerPerson, panels, panelLimit } = await fetchTicketConfig(engine, orgId);
  const forms = panels.map(({ id, name, postChannelId, categoryId, logChannelId, postedMessageId }) => {
    return { ...NEW_PANEL, id, name, postChannelId, categoryId, logChannelId, postedMessageId };
  });
  return { enabled, maxOpenPerPerson, panels: forms, transcripts: false, viaBot: false, panelLimit };
}

export const ticketsSettings = serviceCache({ load: loadTicketsConfig, follows: "communitiesRev" });

/** The switch comes after the settings, so that nobody opens a ticket by the old ones. */
export async function saveTicketsConfig(
  engine: Engine,
  orgId: string,
  saved: TicketsSettings,
  next: TicketsForm & { enabled: boolean },
): Promise<TicketsSettings> {
  const { enabled, maxOpenPerPerson, transcripts } = next;
  const panels = next.panels.map(savedPanel);
  if (saved.viaBot) {
    // Holds only what differs from saved, as spreading false adds nothing: going from 1 to 3 open
    // tickets with the rest untouched gives { maxOpenPerPerson: 3 }. Panels go as a whole list
    // once one of them differs.
    const settings = {
      ...(maxOpenPerPerson !== saved.maxOpenPerPerson && { maxOpenPerPerson }),
      ...(!jsonEqual(next.panels, saved.panels) && { panels }),
      ...(transcripts !== saved.transcripts && { transcripts }),
    };
    // With no difference no request is made. A refusal, such as for an outdated baseRev, throws
    // here, and the switch below stays as it was.
    if (Object.keys(settings).length > 0)
      await updateOfficialBot(engine, orgId, "tickets", { settings, baseRev: saved.rev });
    if (enabled !== saved.enabled) await updateOfficialBot(engine, orgId, "tickets", { enabled });
    await refreshCommunities(engine);
  } else {
    // The older request carries the switch and all panels at once, changed or not, but without the
    // two fields that loadTheOlderWay never reads.
    const older = panels.map(({ supportRoleId, welcomeMessage, ...panel }) => panel);
    await saveTicketConfig(engine, orgId, { enabled, maxOpenPerPerson, panels: older });
  }
  // Loaded anew and not pieced together from next, so that the result carries the rev that the
  // next change must send back.
  return ticketsSettings(engine).reload(orgId);
}

/** Which message shows the panel is for the service to know. */
function savedPanel({ postedMessageId, name, welcomeMessage, ...panel }: TicketPanelForm) {
  // A welcome message of nothing but spaces becomes null, the same as none.
  return { ...panel, name: name.trim(), welcomeMessage: welcomeMessage?.trim() || null };
}
