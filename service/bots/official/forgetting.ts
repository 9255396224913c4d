/** What goes from the records of bots with a person, a channel or a community. */
import { removeUser } from "../../accounts/users";
import { experienceTables } from "../../bot-records/experience";
import { giveawayTables } from "../../bot-records/giveaways";
import { officialBotTable } from "../../bot-records/official-bots";
import { ticketTables } from "../../bot-records/tickets";
import type { MessageRecord } from "../../conversations/records";
import { removeLater } from "../../leftovers";
import type { Service } from "../../service";
import { watchTables } from "./alerts";
import { forgetHistory } from "./at-work";
import { awayTable } from "./helper";
import { forgetSomeStarredIn, forgetStarred, starredTable } from "./starboard";
import { announcedTable } from "./wordy";
import { wordyTables } from "./wordy-game";

/**
 * Clears what bots have stored about a person, a message, a channel or a community that goes. Each
 * function goes through the tables of several bots, so a new table with such a tie needs a line in
 * the function that fits. Most rows are found through an index; away notes are searched by a
 * condition. For a community, the games, scores and experience go through removeLater, and the
 * rest is removed at once.
 */
export function forgetPlayer(service: Service, userId: string): void {
  const { gamesOf, scoresOf } = wordyTables(service);
  for (const index of [gamesOf, scoresOf, experienceTables(service).experienceOf])
    index.removeAll({ userId });
  awayTable(service).removeWhere((away) => away.userId === userId);
}

/** Its words also stand in what bots keep to say or show them again. */
export function forgetToldIn(service: Service, message: MessageRecord): void {
  forgetStarred(service, message);
  // A giveaway has the id of the message that announces it, so the message's id is enough to find
  // it.
  giveawayTables(service).giveaways.remove(message.id);
  awayTable(service).removeWhere(({ toldIn }) => toldIn === message.id);
}

export function forgetChannel(service: Service, channelId: string): boolean {
  giveawayTables(service).giveawaysInChannel.removeAll({ channelId });
  // Tickets are kept under the id of their channel.
  ticketTables(service).tickets.remove(channelId);
  watchTables(service).watchesFor.removeAll({ channelId });
  return forgetSomeStarredIn(service, channelId);
}

export function forgetOfficialBots(service: Service, orgId: string): void {
  const { gamesIn, scoresIn } = wordyTables(service);
  removeLater(service, gamesIn, { orgId });
  removeLater(service, scoresIn, { orgId });
  removeLater(service, experienceTables(service).experienceIn, { orgId });
  giveawayTables(service).giveawaysIn.removeAll({ orgId });
  ticketTables(service).ticketsIn.removeAll({ orgId });
  starredTable(service).starredIn.removeAll({ orgId });
  watchTables(service).watchesIn.removeAll({ orgId });
  awayTable(service).removeWhere((away) => away.orgId === orgId);
  announcedTable(service).remove(orgId);
  // The records go last, since their keys say which histories to forget and their user ids which
  // users to remove.
  for (const { id, key, userId } of officialBotTable(service).listBy("orgId", orgId)) {
    forgetHistory(service, orgId, key);
    officialBotTable(service).remove(id);
    // A bot's user is made for one community, so it goes along. Null means that the bot was not
    // turned on here, and there is no user.
    if (userId !== null) removeUser(service, userId);
  }
}
