/** One of the service's own bots in a community where it is on, and the history of what it did there. */
import { isOn, type OfficialBot, officialBotTable } from "../../bot-records/official-bots";
import type { EventRecord } from "../../conversations/records";
import { ApiFailure } from "../../failure";
import type { ActivityRecord, ConversationRecord } from "../../rights/records";
import { newId } from "../../secrets";
import type { Service } from "../../service";

export interface BotAtWork {
  service: Service;
  orgId: string;
  key: OfficialBot;
  /** The user as which it speaks. */
  userId: string;
  settings: Readonly<Record<string, unknown>> | null;
  /** Who wants to know how it does. */
  askedBy?: string;
}

export interface Check {
  label: string;
  ok: boolean;
  detail: string;
}

/** What makes a bot the one that it is. */
export interface BotWork {
  /** People have said or changed something where the bot can read it. */
  hear?(bot: BotAtWork, event: EventRecord, conversation: ConversationRecord): void;
  /** A line has come into the community's log. */
  notice?(bot: BotAtWork, line: ActivityRecord): void;
  /** Whether it can do its work as it is set up. */
  check(bot: BotAtWork): Check[];
}

export function botsAtWork(service: Service, orgId: string): BotAtWork[] {
  const known = officialBotTable(service).listBy("orgId", orgId);
  return known
    .filter((bot) => isOn(service, bot))
    .map(({ key, userId, settings }) => ({ service, orgId, key, userId, settings }));
}

export function botAtWork(service: Service, orgId: string, key: OfficialBot): BotAtWork | undefined {
  return botsAtWork(service, orgId).find((bot) => bot.key === key);
}

const KEPT_OUTCOMES = 50;

interface Outcome {
  id: string;
  kind: string;
  outcome: "ok" | "failed";
  at: number;
}

interface HistoryRecord {
  /** The community's and the bot's. */
  id: string;
  /** The newest first, and nothing of what was said. */
  outcomes: readonly Outcome[];
}

function historyTable({ store }: Pick<Service, "store">) {
  return store.largeTable<HistoryRecord>("official_bot_history");
}

export function historyOf(service: Service, orgId: string, key: OfficialBot): readonly Outcome[] {
  return historyTable(service).get(`${orgId}:${key}`)?.outcomes ?? [];
}

/** Does something that the history tells of. What fails concerns the bot alone, not whoever gave the reason for it. */
export function attempt<T>(bot: BotAtWork, kind: string, work: () => T): T | undefined {
  const { service, orgId, key } = bot;
  const note = (outcome: Outcome["outcome"]) => {
    const added = { id: newId("evt"), kind, outcome, at: service.now() };
    const outcomes = [added, ...historyOf(service, orgId, key)].slice(0, KEPT_OUTCOMES);
    historyTable(service).put({ id: `${orgId}:${key}`, outcomes });
  };
  try {
    const result = work();
    note("ok");
    return result;
  } catch (error) {
    note("failed");
    if (!(error instanceof ApiFailure)) {
      service.log(`The bot ${key} failed: ${error instanceof Error ? error.stack : error}`);
    }
    return undefined;
  }
}

export function forgetHistory(service: Service, orgId: string, key: OfficialBot): void {
  historyTable(service).remove(`${orgId}:${key}`);
}
