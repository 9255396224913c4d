/** Counts how people take part in conversations, and pays for it. What they say doesn't matter. */
import { isDeepStrictEqual } from "node:util";
import { EMBER_RATES } from "../../contract/accounts/ember-rates";
import { MINUTE_MS } from "../../contract/time/durations";
import type { EventRecord } from "../conversations/records";
import { conversationTables } from "../conversations/tables";
import type { Service } from "../service";
import { type DayRecord, dayRecord, keepDay, noted } from "./days";
import { rewardQuests } from "./quests";
import { visit } from "./visits";
import { changeWallet, enter, isEarning, tellOwner, walletOf } from "./wallets";

/**
 * Limits the Embers of a day, not its minutes, which go on being counted.
 */
const CHAT_DAILY_CAP = 50;

/**
 * Takes one event and the people it concerns. It works out the sender's new day, and if that
 * differs from the old one, keeps it and pays for the minute, the visit and the daily quests.
 */
export function hearTalk(service: Service, event: EventRecord, userIds: ReadonlySet<string>): void {
  const { senderUserId: userId, importedBy } = event;
  if (importedBy !== null || !isEarning(service, userId)) return;
  // Nobody earns anything by talking to themselves, or to programs.
  if (![...userIds].some((id) => id !== userId && service.users.get(id)?.isBot !== true)) return;
  const before = dayRecord(service, userId);
  const today = withEvent(service, before, event);
  // Compared by content, since `withEvent` builds a new record even when nothing in it has
  // changed, as with a second message in the same minute and chat.
  if (isDeepStrictEqual(today, before)) return;
  const hasEarned = service.store.together(() => {
    // Has to come before `rewardQuests`, which reads the day anew and would otherwise miss this
    // event.
    keepDay(service, today);
    const isNewMinute = today.minutes > before.minutes;
    if (isNewMinute) {
      // Counts minutes over all days, unlike `today.minutes`.
      changeWallet(service, userId, { talkedMinutes: walletOf(service, userId).talkedMinutes + 1 });
    }
    // The app says that somebody is there when it starts, and some leave it open for days.
    const isVisit = visit(service, userId);
    const isPaid = isNewMinute && payForMinutes(service, today);
    // An array, so that the quests are rewarded whatever came before. With `||`, a first visit
    // would skip them.
    return [isVisit, isPaid, rewardQuests(service, userId, "daily")].includes(true);
  });
  if (hasEarned) tellOwner(service, userId);
}

function withEvent(service: Service, today: DayRecord, event: EventRecord): DayRecord {
  const { payload, cls, conversationId } = event;
  // A reaction without `add` counts as given. Only `false` takes one back, and that is not noted
  // here.
  if (payload.type === "reaction" && payload.add !== false) {
    return { ...today, reactions: noted(today.reactions, ofSomebodyElse(service, event, payload.target)) };
  }
  if (cls !== "message") return today;
  // Whole minutes of the clock. A minute counts when it is later than the last one: messages in
  // minutes 100, 100 and 102 make 2.
  const minute = Math.floor(service.now() / MINUTE_MS);
  return {
    ...today,
    minutes: today.minutes + (minute > today.lastMinute ? 1 : 0),
    lastMinute: Math.max(minute, today.lastMinute),
    chats: noted(today.chats, conversationId),
    replies: noted(today.replies, ofSomebodyElse(service, event, payload.replyTo ?? payload.threadRoot)),
  };
}

/** The message's id, if another person wrote it in this conversation. */
function ofSomebodyElse(
  service: Service,
  { senderUserId, conversationId }: EventRecord,
  messageId: string | undefined,
): string | undefined {
  // A reply or reaction counts only for a known message of the same conversation, by a person
  // whose account still exists.
  const message = messageId === undefined ? undefined : conversationTables(service).messages.get(messageId);
  const author = message && service.users.get(message.senderUserId);
  const isMeant =
    message?.conversationId === conversationId && author && !author.isBot && author.id !== senderUserId;
  return isMeant ? messageId : undefined;
}

/** Answers whether these minutes were worth something. */
function payForMinutes(service: Service, { id, day, minutes }: DayRecord): boolean {
  // Pays when a step of `chatMinutes` is just completed. `chatPoints` already includes this step,
  // so one that would pass the cap isn't paid at all, not even in part.
  if (minutes % EMBER_RATES.chatMinutes !== 0 || chatPoints(minutes) > CHAT_DAILY_CAP) return false;
  // Day and minutes are in the reason, which gives each step of a day its own entry.
  return enter(service, id, `chat ${day} ${minutes}`, { kind: "chat", amount: EMBER_RATES.chatPoints });
}

/**
 * Rounds down, so minutes of an unfinished step are worth nothing yet.
 */
function chatPoints(minutes: number): number {
  return Math.floor(minutes / EMBER_RATES.chatMinutes) * EMBER_RATES.chatPoints;
}

/**
 * Works the points out from the minutes instead of adding up entries, so the cap is applied here
 * again.
 */
export function describeTalk(service: Service, userId: string) {
  const { minutes } = dayRecord(service, userId);
  return {
    chatMinutesToday: minutes,
    chatPointsToday: Math.min(CHAT_DAILY_CAP, chatPoints(minutes)),
    chatDailyCap: CHAT_DAILY_CAP,
  };
}
