/** Hands each of the service's own bots what concerns it. */
import { type OfficialBot, officialBot, officialBotTable } from "../../bot-records/official-bots";
import type { EventRecord } from "../../conversations/records";
import type { Call } from "../../http";
import { orgTables, placeTables } from "../../rights/tables";
import type { Routes } from "../../router";
import type { Service } from "../../service";
import { alerts } from "./alerts";
import { type BotWork, botAtWork, botsAtWork, historyOf } from "./at-work";
import { CATALOGUE, unavailableReason } from "./catalogue";
import { giveaways } from "./giveaways";
import { helper } from "./helper";
import { levels } from "./levels";
import { logger } from "./logger";
import { keyIn } from "./official-bots";
import { mayEdit } from "./setting-up";
import { forgetSomeClosedStars, starboard } from "./starboard";
import { tickets } from "./tickets";
import { welcomer } from "./welcomer";
import { wordy } from "./wordy";

const WORK: Readonly<Record<OfficialBot, BotWork>> = {
  welcomer,
  helper,
  levels,
  logger,
  starboard,
  giveaways,
  wordy,
  alerts,
  tickets,
};

/** Bots hear people alone: they can't keep each other talking. */
export function hearPeople(service: Service, event: EventRecord, userIds: ReadonlySet<string>): void {
  const speaker = service.users.get(event.senderUserId);
  const conversation = placeTables(service).conversations.get(event.conversationId);
  if (!speaker || speaker.isBot || event.onlyFor !== null || !conversation?.orgId) return;
  const { orgId } = conversation;
  if (officialBotTable(service).listBy("orgId", orgId).length === 0) return;
  // All that goes with the message itself is done first. Whoever sent it finds the bots' replies already there.
  queueMicrotask(() => {
    for (const bot of botsAtWork(service, orgId)) {
      const { hear } = WORK[bot.key];
      if (!hear || !userIds.has(bot.userId)) continue;
      guarded(service, () => hear(bot, event, conversation));
    }
  });
}

function guarded<T>(service: Service, work: () => T): T | undefined {
  try {
    return work();
  } catch (error) {
    service.log(`A bot failed: ${error instanceof Error ? error.stack : error}`);
    return undefined;
  }
}

/** The last line of all communities' logs that bots have read. */
interface PlaceRecord {
  id: "log";
  readUpTo: number;
}

const MOST_LINES = 200;

/** Each line once, also across restarts. */
export function readLogs(service: Service): void {
  const places = service.store.table<PlaceRecord>("official_bot_places");
  const lines = orgTables(service).activity.index("id");
  // What happened before there were bots is old news.
  const readUpTo = places.get("log")?.readUpTo ?? lines.list({}, { limit: 1, descending: true })[0]?.id ?? 0;
  const news = lines.list({}, { after: { id: readUpTo }, limit: MOST_LINES });
  if (!places.get("log")) places.put({ id: "log", readUpTo });
  for (const line of news) {
    // The rest follows a second later, so that nobody has to wait for it.
    if (guarded(service, () => forgetSomeClosedStars(service, line))) return;
    places.put({ id: "log", readUpTo: line.id });
    for (const bot of botsAtWork(service, line.orgId)) {
      guarded(service, () => WORK[bot.key].notice?.(bot, line));
    }
  }
}

export function diagnosticsRoutes(service: Service): Routes {
  return {
    "GET /v1/orgs/:org/official-bots/:key/diagnostics": (call: Call) => {
      const { org, userId: askedBy } = mayEdit(service, call);
      const key = keyIn(call);
      const bot = botAtWork(service, org.id, key);
      const reason = unavailableReason(service, key);
      const name = officialBot(service, org.id, key)?.name ?? CATALOGUE[key].name;
      const detail = bot ? `${name} is a member of this community` : "Turn the bot on first.";
      return {
        enabled: bot !== undefined,
        available: reason === null,
        reason,
        checkedAt: service.now(),
        checks: [
          { label: "Turned on", ok: bot !== undefined, detail },
          ...(bot ? WORK[key].check({ ...bot, askedBy }) : []),
        ],
        events: historyOf(service, org.id, key),
      };
    },
  };
}
