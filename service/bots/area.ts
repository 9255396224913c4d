/** Programs among the members of communities. */
import type { Area } from "../service";
import { alertRoutes, checkDueWatches, stopChecks } from "./official/alerts";
import { forgetChannel, forgetOfficialBots, forgetPlayer, forgetToldIn } from "./official/forgetting";
import { endDueGiveaways } from "./official/giveaways";
import { followReason } from "./official/helper";
import { officialBotRoutes } from "./official/official-bots";
import { followStarred } from "./official/starboard";
import { ticketRoutes } from "./official/ticket-routes";
import { announceWords, wordyRoutes } from "./official/wordy";
import { diagnosticsRoutes, hearPeople, readLogs } from "./official/work";

/**
 * Plugs the bots into the service: it offers their routes and feature names, and passes edits,
 * events, removals and a tick each second on to the modules that do the work, keeping no state of
 * its own.
 */
export const botArea: Area = {
  routes: [officialBotRoutes, diagnosticsRoutes, wordyRoutes, alertRoutes, ticketRoutes],
  features: ["community-bots", "bot-diagnostics", "community-tickets"],
  forgetUser: forgetPlayer,
  forgetMessage: forgetToldIn,
  followEdit(service, message) {
    followStarred(service, message);
    followReason(service, message);
  },
  forgetConversation: forgetChannel,
  forgetOrg: forgetOfficialBots,
  hear: hearPeople,
  everySecond(service) {
    readLogs(service);
    endDueGiveaways(service);
    announceWords(service);
    // Handed on rather than dropped, so that whoever ticks can wait for the video checks or see
    // them fail.
    return checkDueWatches(service);
  },
  stop: stopChecks,
};
