/** Brings a new word each day at 00:00 UTC, and tells how the day before went. */
import * as v from "valibot";
import { withBotDefaults } from "../../../contract/bots/official/bot-settings";
import { signedInUser } from "../../accounts/sessions";
import { officialBotTable } from "../../bot-records/official-bots";
import { dayOf } from "../../calendar-day";
import { ApiFailure } from "../../failure";
import type { Call } from "../../http";
import { standingIn } from "../../rights/standing";
import type { Routes } from "../../router";
import type { Service } from "../../service";
import { say } from "../speaking";
import { attempt, type BotAtWork, type BotWork, botAtWork } from "./at-work";
import { checkChannel } from "./channels";
import { answer, commandIn, nameHere } from "./commands";
import { describeGame, guess, MOST_TRIES, numberOf, resultsOf, wordOf } from "./wordy-game";

const MOST_NAMED = 10;

/**
 * Only lowercase passes, and capitals are refused, not converted: the game compares letters
 * exactly.
 */
const guessBody = v.object({
  guess: v.pipe(v.string(), v.regex(/^[a-z]{5}$/, "A guess is a five-letter word.")),
});

/** The last day that was announced in a community. */
interface AnnouncedRecord {
  /**
   * The community's id, so there is one record for each.
   */
  id: string;
  day: number;
}

export function announcedTable({ store }: Pick<Service, "store">) {
  return store.table<AnnouncedRecord>("wordy_announced");
}

export const wordy: BotWork = {
  // Only explains how to play. Guesses come in through the routes below and never pass through the
  // channel.
  hear(bot, event) {
    if (commandIn(event)?.name !== "wordy") return;
    answer(bot, event, () => "Type /wordy to play today's word. Nobody sees your guesses.");
  },

  check(bot) {
    const quiet = { ok: false, detail: "Quiet until you pick one." };
    return [checkChannel(bot, "Wordy channel", channelOf(bot), quiet)];
  },
};

/**
 * Null until somebody picks a channel; there is no fallback to #general, and announceWords then
 * posts nothing.
 */
const channelOf = ({ settings }: BotAtWork) => withBotDefaults("wordy", settings).channelId;

export function wordyRoutes(service: Service): Routes {
  // Looks up the session, then the person's standing in the community, and only then the bot, so
  // each request is checked anew.
  const open = (call: Call) => {
    const { user } = signedInUser(service, call);
    const { org } = standingIn(service, call.param("org"), user.id);
    const bot = botAtWork(service, org.id, "wordy");
    if (!bot) throw new ApiFailure(409, "official_bot_off", "Wordy is off in this community.");
    return { bot, userId: user.id };
  };
  const describe = ({ bot, userId }: ReturnType<typeof open>) =>
    describeGame(service, bot.orgId, userId, channelOf(bot));
  return {
    "GET /v1/orgs/:org/official-bots/wordy/game": (call) => describe(open(call)),

    "POST /v1/orgs/:org/official-bots/wordy/game": async (call) => {
      // The body is awaited before the checks, so nothing can change between them and the guess.
      const body = await call.json(guessBody);
      const opened = open(call);
      // The first one to play draws the day's word.
      service.store.together(() => guess(service, opened.bot.orgId, opened.userId, body.guess));
      // Reads the game from the store again, so the new guess and its marks are in the answer.
      return describe(opened);
    },
  };
}

/** After a pause of several days only today's word is new. */
export function announceWords(service: Service): void {
  const today = dayOf(service.now());
  const announced = announcedTable(service);
  for (const { orgId, updatedAt } of officialBotTable(service).listBy("key", "wordy")) {
    // Whoever has only just set it up has today's word already.
    const last = announced.get(orgId)?.day ?? dayOf(updatedAt);
    // Makes repeated calls on one day harmless. A bot set up yesterday and never announced gets
    // its first post today.
    if (last >= today) continue;
    const bot = botAtWork(service, orgId, "wordy");
    const channelId = bot ? channelOf(bot) : null;
    service.store.together(() => {
      // Kept before the channel is looked at, so a community without one is done for today too:
      // picking a channel at noon brings no late post, and the first comes the next day.
      announced.put({ id: orgId, day: today });
      if (!bot || channelId === null) return;
      // The number is today's, while the recap is about the day before. After a pause of five
      // days, the words in between are not told.
      const text = `🔤 Wordy #${numberOf(today)} is here. Type /wordy to play.\n${recap(bot, channelId, today - 1)}`;
      // Trimming takes off the line break that is left when the recap is empty.
      attempt(bot, "Daily word", () => say(service, bot.userId, channelId, { text: text.trim() }));
    });
  }
}

function recap(bot: BotAtWork, channelId: string, day: number): string {
  const { service, orgId } = bot;
  const results = resultsOf(service, orgId, day);
  // When nobody finished a game, the word isn't told, and wordOf isn't asked, which would draw one
  // for a day that nobody played.
  if (results.length === 0) return "";
  // Players whom nameHere gives no name for are dropped before counting, so they aren't among the
  // "more" either. A lost game reads X/6.
  const players = results.flatMap(({ userId, tries }) => {
    const name = nameHere(bot, channelId, userId);
    return name === null ? [] : [`${name} ${tries ?? "X"}/${MOST_TRIES}`];
  });
  const named = players.slice(0, MOST_NAMED).join(", ");
  // With 12 named players, ten are listed and " and 2 more" follows.
  const others = players.length > MOST_NAMED ? ` and ${players.length - MOST_NAMED} more` : "";
  const answer = `Yesterday's word was ${wordOf(service, day).toUpperCase()}`;
  return named ? `${answer}: ${named}${others}` : answer;
}
