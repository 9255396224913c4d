/** Runs giveaways: announces them, and draws the winners among those who have reacted in time. */
import { randomInt } from "node:crypto";
import { OFFICIAL_BOT_LIMITS, withBotDefaults } from "../../../contract/bots/official/bot-settings";
import { cutText } from "../../../contract/text/cutting";
import { DAY_MS, HOUR_MS, MINUTE_MS } from "../../../contract/time/durations";
import { ENTRY_EMOJI, type GiveawayRecord, giveawayTables } from "../../bot-records/giveaways";
import type { EventRecord } from "../../conversations/records";
import { conversationTables } from "../../conversations/tables";
import { ApiFailure } from "../../failure";
import { moderates } from "../../rights/posting-rules";
import type { ConversationRecord, RoleRecord } from "../../rights/records";
import { orgMemberId, Standings } from "../../rights/standing";
import { orgTables } from "../../rights/tables";
import { newId } from "../../secrets";
import type { Service } from "../../service";
import { isBot } from "../bot-users";
import { change, say } from "../speaking";
import { attempt, type BotAtWork, type BotWork, botAtWork } from "./at-work";
import { answer, commandIn, mentionOf } from "./commands";

/**
 * Starts, ends and redraws giveaways on commands in a channel, and ends those whose time has come.
 * hear finds the command and checks the sender's rights; start stores a record under the id of the
 * message that announces it, so that replies and reactions lead back to it. !gend, !greroll and
 * endDueGiveaways all come together in end, which draws, stores the winners, edits the message and
 * posts the news. The end is a time in the record and not a timer, so endDueGiveaways has to be
 * called again and again.
 */
const UNITS = { m: MINUTE_MS, h: HOUR_MS, d: DAY_MS };
const LONGEST_TITLE = 200;
const { giveawayWinners, giveawayDays } = OFFICIAL_BOT_LIMITS;
const ROLE_GONE = "The role that it takes to win isn't there any more, so nobody can win";
const HOW = "Start one like this: !giveaway 2d 3 A bag of seeds";

type Ask = (bot: BotAtWork, event: EventRecord, words: string) => void;

const COMMANDS: Readonly<Record<string, Ask>> = {
  giveaway: (bot, event, words) => {
    // Compared with undefined, because null is a good answer here: everybody can win. A string
    // from readWish is a complaint to send back, an object is a wish to carry out.
    const wanted = roleToWin(bot) === undefined ? `${ROLE_GONE}.` : readWish(words);
    if (typeof wanted === "string") answer(bot, event, () => wanted);
    else attempt(bot, "New giveaway", () => start(bot, event, wanted));
  },
  gend: (bot, event) => {
    const running = meantBy(bot, event, true);
    if (running) end(bot, running);
    else answer(bot, event, () => "No giveaway is running in this channel.");
  },
  greroll: (bot, event) => {
    const over = meantBy(bot, event, false);
    // Only a draw that had winners can be left standing. If nobody won before, it is drawn again,
    // even when the result is again nobody.
    if (!over) answer(bot, event, () => "No giveaway has ended in this channel.");
    else if (over.winnerIds.length > 0 && entrantsOf(bot.service, over).length === 0)
      answer(bot, event, () => "Nobody else has entered, so it stays as it was drawn.");
    else end(bot, over);
  },
};

export const giveaways: BotWork = {
  hear(bot, event, conversation) {
    const { name, words = "" } = commandIn(event) ?? {};
    // hasOwn keeps words such as "!constructor" from finding what every object inherits.
    const run = name !== undefined && Object.hasOwn(COMMANDS, name) ? COMMANDS[name] : undefined;
    if (!run) return;
    // Rights come after the command, so other messages in the channel get no answer.
    if (mayRun(bot.service, conversation, event.senderUserId)) run(bot, event, words);
    else answer(bot, event, () => "Only people who look after this channel run giveaways here.");
  },

  check(bot) {
    const { service, orgId } = bot;
    const role = roleToWin(bot);
    // For null this gives the wrong words, which the check below replaces with "Everyone".
    const detail = role ? `Only people with ${role.name}` : ROLE_GONE;
    // Counts by the time of the end. One that was ended early drops out, because end moves endsAt
    // back to that moment.
    const count = giveawayTables(service).giveawaysIn.count({ orgId }, { after: { endsAt: service.now() } });
    return [
      { label: "Who may win", ok: role !== undefined, detail: role === null ? "Everyone" : detail },
      { label: "Running now", ok: true, detail: count === 1 ? "1 giveaway" : `${count} giveaways` },
    ];
  },
};

/** Null where everybody can win; undefined where the role that it takes is gone. */
function roleToWin({ service, orgId, settings }: BotAtWork): RoleRecord | null | undefined {
  const { requiredRoleId } = withBotDefaults("giveaways", settings);
  if (requiredRoleId === null) return null;
  const role = orgTables(service).roles.get(requiredRoleId);
  // A role that is archived, or belongs to another community, counts as gone.
  return role?.orgId === orgId && !role.archived ? role : undefined;
}

function mayRun(service: Service, conversation: ConversationRecord, userId: string): boolean {
  const rights = new Standings(service, userId).at(conversation);
  return moderates(rights) || rights.has("workspace.edit");
}

type Wish = Pick<GiveawayRecord, "title" | "winners"> & { lastsMs: number };

/** Such as "2d 3 A bag of seeds"; otherwise what is wrong with it. */
function readWish(words: string): Wish | string {
  // "2d 3 A bag of seeds" gives 2, d, 3 and the title; without the second number there is one
  // winner. A number right after the length is read as winners, so "1h 5 bulbs" means five winners
  // of "bulbs".
  const [, count, unit = "", winners = "1", title] =
    /^(\d{1,4})([mhd])(?:\s+(\d{1,3}))?\s+(\S[\s\S]*)$/i.exec(words) ?? [];
  if (count === undefined || title === undefined) return HOW;
  // "2d" makes 2 × 86,400,000 = 172,800,000 ms. The unit may be a capital, as the pattern ignores
  // case.
  const lastsMs = Number(count) * (UNITS[unit.toLowerCase() as keyof typeof UNITS] ?? 0);
  if (lastsMs < MINUTE_MS || lastsMs > giveawayDays * UNITS.d) {
    return `A giveaway lasts from one minute to ${giveawayDays} days. ${HOW}`;
  }
  // The pattern lets 0 and numbers up to 999 through, so the range is checked here.
  if (Number(winners) < 1 || Number(winners) > giveawayWinners) {
    return `A giveaway has up to ${giveawayWinners} winners. ${HOW}`;
  }
  return { lastsMs, winners: Number(winners), title: cutText(title, LONGEST_TITLE) };
}

function start(bot: BotAtWork, event: EventRecord, { lastsMs, winners, title }: Wish): void {
  const { conversationId: channelId, senderUserId: saidFor } = event;
  const { service, orgId, userId } = bot;
  const role = roleToWin(bot);
  // Built before the message is sent, because the message carries the giveaway's id and end.
  const giveaway: GiveawayRecord = {
    id: newId("msg"),
    orgId,
    channelId,
    title,
    winners,
    requiredRoleId: role?.id ?? null,
    endsAt: service.now() + lastsMs,
    isRunning: true,
    winnerIds: [],
  };
  const lines = [`🎁 ${title}`, role && `Only people with the role ${role.name} can win.`];
  const said = { text: lines.filter(Boolean).join("\n"), giveaway: describe(giveaway) };
  const message = say(service, userId, channelId, said, {
    id: giveaway.id,
    saidFor,
    along: () => giveawayTables(service).giveaways.put(giveaway),
  });
  // Who may not add reactions can still join this one.
  change(service, userId, message, { type: "reaction", emoji: ENTRY_EMOJI, add: true });
}

/** In the form in which messages carry it. */
function describe({ id, endsAt, winners, isRunning, winnerIds }: GiveawayRecord) {
  return { id, endsAt, winners, ended: !isRunning, winnerIds };
}

/** The one to which the command replies, or the last in its channel. */
function meantBy({ service }: BotAtWork, event: EventRecord, isRunning: boolean): GiveawayRecord | undefined {
  const { giveaways: known, giveawaysInChannel } = giveawayTables(service);
  const { conversationId: channelId, payload } = event;
  // A reply to a giveaway in this channel settles which one is meant: if it is in the wrong state,
  // the answer is none, not another one. A reply to anything else falls back to the last in the
  // channel.
  const answered = payload.replyTo === undefined ? undefined : known.get(payload.replyTo);
  // Whoever looks after this channel has no say in others.
  if (answered?.channelId === channelId) return answered.isRunning === isRunning ? answered : undefined;
  return giveawaysInChannel
    .list({ channelId }, { descending: true })
    .find((giveaway) => giveaway.isRunning === isRunning);
}

/** Where the bot is off, they wait until it is on again: people have been promised a draw. */
export function endDueGiveaways(service: Service): void {
  // The 1 added takes in a giveaway that ends exactly now.
  const due = { after: { endsAt: 0 }, before: { endsAt: service.now() + 1 } };
  // One that is skipped keeps isRunning, so the next call finds it again.
  for (const giveaway of giveawayTables(service).giveawaysEnding.list({ isRunning: true }, due)) {
    const bot = botAtWork(service, giveaway.orgId, "giveaways");
    if (bot) end(bot, giveaway);
  }
}

/** Draws anew for one that is over. The result is kept together with its announcement: neither comes twice. */
function end(bot: BotAtWork, giveaway: GiveawayRecord): void {
  const { service } = bot;
  const winnerIds = draw(service, giveaway);
  // Ended early, it gets the present time; drawn late because the bot was off, it keeps the end
  // that was promised. A new draw doesn't move it either.
  const endsAt = Math.min(giveaway.endsAt, service.now());
  const ended = { ...giveaway, isRunning: false, winnerIds, endsAt };
  service.store.together(() => {
    giveawayTables(service).giveaways.put(ended);
    // Looks at the giveaway as it was before: still running means a first draw. In ended the flag
    // is false in both cases.
    attempt(bot, giveaway.isRunning ? "Ended giveaway" : "New draw", () => announce(bot, ended));
  });
}

function announce({ service, userId }: BotAtWork, ended: GiveawayRecord): void {
  const { id, channelId, title, winnerIds } = ended;
  const message = conversationTables(service).messages.get(id);
  // Without the message there is nothing to edit or to reply to, so it stops before doing either.
  if (!message || message.deleted) throw new ApiFailure(404, "message_not_found", "It was deleted.");
  const { text } = message.payload;
  change(service, userId, message, { type: "edit", text, giveaway: describe(ended) });
  const names = winnerIds.map((winnerId) => mentionOf(service, winnerId)).join(", ");
  // With no winners the joined names are an empty string, which picks the second sentence.
  const news = names ? `🎉 ${names} won: ${title}` : `Nobody has won: ${title}`;
  // The news is said for the person the announcement was said for, not for whoever typed !gend or
  // !greroll.
  const { saidFor } = message;
  say(service, userId, channelId, { text: news, mentions: [...winnerIds], replyTo: id }, { saidFor });
}

/** Whoever could win a draw now: nobody wins twice in a row. */
function entrantsOf(service: Service, { id, orgId, requiredRoleId, winnerIds }: GiveawayRecord): string[] {
  const { members } = orgTables(service);
  const reactions = conversationTables(service).changesOf.list({
    target: id,
    kind: `reaction ${ENTRY_EMOJI}`,
  });
  return reactions
    .map(({ event }) => event.senderUserId)
    .filter((userId) => {
      // Looked up at the time of the draw: who has left the community or lost the role since
      // reacting can't win.
      const member = members.get(orgMemberId(orgId, userId));
      const holds = requiredRoleId === null || member?.roleIds.includes(requiredRoleId);
      // Leaves out the bot's own first reaction, and the winners of the last draw. As end replaces
      // that list, somebody who won two draws ago can win again.
      return member && holds && !isBot(service, userId) && !winnerIds.includes(userId);
    });
}

function draw(service: Service, giveaway: GiveawayRecord): string[] {
  const entrants = entrantsOf(service, giveaway);
  const drawn: string[] = [];
  // Runs out early when too few have entered: three winners wanted and two entrants give two.
  while (drawn.length < giveaway.winners && entrants.length > 0) {
    // splice takes the drawn person out, so nobody is drawn twice. randomInt stays below its
    // bound: with three entrants it gives 0, 1 or 2.
    drawn.push(...entrants.splice(randomInt(entrants.length), 1));
  }
  return drawn;
}
