/** Opens private channels between a member and those who keep order, and closes them. */
import { fillPlaceholders } from "../../../contract/bots/official/bot-texts";
import { memberSubject } from "../../../contract/communities/rule-subjects";
import type { MessagePayload } from "../../../contract/messages/message-payload";
import { cutText } from "../../../contract/text/cutting";
import { officialBot, officialBotTable } from "../../bot-records/official-bots";
import {
  countOpenTickets,
  type PanelRecord,
  type TicketRecord,
  ticketSettings,
  ticketTables,
} from "../../bot-records/tickets";
import { channelSettings } from "../../communities/blueprint";
import { announceConversation } from "../../conversations/announce";
import { letIn, openConversation } from "../../conversations/membership";
import { conversationTables } from "../../conversations/tables";
import { ApiFailure } from "../../failure";
import { memberIdsOf, membershipOf } from "../../rights/access";
import { log } from "../../rights/activity-log";
import type { Capability } from "../../rights/capabilities";
import { checkMayBeHeard } from "../../rights/holds";
import { memberIdsWith } from "../../rights/org-members";
import type { ConversationRecord, OrgRecord, Overwrite } from "../../rights/records";
import { KEEPING_ORDER } from "../../rights/rights";
import type { Standing } from "../../rights/standing";
import { orgTables } from "../../rights/tables";
import { newId } from "../../secrets";
import type { Service } from "../../service";
import { say } from "../speaking";
import { attempt, type BotAtWork, type BotWork, botAtWork } from "./at-work";
import { checkChannel } from "./channels";
import { mentionOf, nameIn } from "./commands";

/**
 * The category is found by this name in categoryFor, so once somebody renames it, the next ticket
 * without a category of its own makes a new one.
 */
const CATEGORY = "Tickets";
/**
 * Limits only the words taken from the text, not the "ticket-12-" before them.
 */
const LONGEST_SLUG = 30;
/** Of a transcript in one message. */
const LONGEST_PART = 4000;
/**
 * What each side needs to take part. It is copied into every overwrite, so no two records share
 * one list.
 */
const PART: readonly Capability[] = ["channels.view", "messages.history", "messages.post"];

/**
 * The count of panels is fine even at zero, because a ticket can be opened without a panel. A
 * panel without a channel for its message is reported as a problem, one without a log isn't.
 */
export const tickets: BotWork = {
  check(bot) {
    const { panels } = ticketSettings(bot.service, bot.orgId);
    const count = panels.length === 1 ? "1 panel" : `${panels.length} panels`;
    const places = panels.flatMap(({ name, postChannelId, logChannelId }) => [
      checkChannel(bot, name, postChannelId, { ok: false, detail: "Pick the channel its message goes in." }),
      checkChannel(bot, `${name}: log`, logChannelId, { ok: true, detail: "No log" }),
    ]);
    return [{ label: "Panels", ok: true, detail: count }, ...places];
  },
};

/**
 * For what can't be done without the bot: opening a ticket and posting a panel. closeTicket asks
 * botAtWork itself, so that tickets can still be closed after they were turned off.
 */
function ticketBot(service: Service, orgId: string): BotAtWork {
  const bot = botAtWork(service, orgId, "tickets");
  if (bot) return bot;
  throw new ApiFailure(409, "tickets_off", "This community has turned tickets off.");
}

/**
 * Refuses first, then stores, then tells people. Nothing is written before the last refusal here,
 * and what the bot says comes only once the channel and the ticket exist.
 */
export function openTicket(
  service: Service,
  standing: Standing,
  { panelId, about }: { panelId: string | undefined; about: string },
): TicketRecord {
  const { org, userId } = standing;
  const bot = ticketBot(service, org.id);
  const { maxOpenPerPerson, panels } = ticketSettings(service, org.id);
  checkMayBeHeard(service, org.id, userId);
  // With three allowed, somebody with two open may open a third, and with three open is refused.
  if (countOpenTickets(service, standing) >= maxOpenPerPerson) {
    const message = "You have as many tickets open as this community allows.";
    throw new ApiFailure(403, "ticket_limit", message, { max: maxOpenPerPerson });
  }
  // A panel that is unknown or wasn't named falls back to the first one. If there are no panels at
  // all it stays undefined, and the ticket is stored with null for the panel and its name.
  const panel = panels.find(({ id }) => id === panelId) ?? panels[0];
  // The number, the channel and the ticket belong together: the name of the channel holds the
  // number, and the ticket takes the id of the channel.
  const ticket = service.store.together(() => {
    const { tickets: known, ticketsByNumber } = ticketTables(service);
    const [last] = ticketsByNumber.list({ orgId: org.id }, { descending: true, limit: 1 });
    // Counts for each community by itself. After number 12 comes 13, and the very first ticket
    // gets 1.
    const number = (last?.number ?? 0) + 1;
    const channel = openChannel(service, org, { panel, name: nameOf(number, about), userId, bot });
    return known.put({
      id: channel.id,
      orgId: org.id,
      number,
      panelId: panel?.id ?? null,
      panelName: panel?.name ?? null,
      openerId: userId,
      about,
      openedAt: service.now(),
      isOpen: true,
      closedAt: null,
      closedBy: null,
    });
  });
  announceTicket(service, ticket.id);
  // Comes after the announcement, so that people know of the channel before the first message in
  // it.
  attempt(bot, "New ticket", () => say(service, bot.userId, ticket.id, firstWords(bot, ticket, panel)));
  noteInLog(bot, ticket, `🎫 ${nameIn(service, org.id, userId)} opened #${channelOf(service, ticket)?.name}`);
  return ticket;
}

/** Its people see it come and go, and how many tickets are open. */
function announceTicket(service: Service, channelId: string): void {
  announceConversation(service, channelId);
  // The members are looked up at the time of sending, so somebody who was just let in by
  // joinTicket is told too.
  service.realtime.sendToUsers(memberIdsOf(service, channelId), { t: "org.updated" });
}

/** Such as "ticket-12-lost-my-role". */
function nameOf(number: number, about: string): string {
  // Each run of signs that aren't letters or digits becomes one hyphen; letters of other scripts
  // stay. "Lost my role!" turns into "lost-my-role-".
  const words = about.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, "-");
  // Cut before the hyphens at the ends are taken off, as the cut may itself fall right after one.
  const slug = cutText(words, LONGEST_SLUG).replace(/^-+|-+$/g, "");
  // A text such as "!!!" leaves no words, so ticket 12 is then called "ticket-12-help".
  return `ticket-${number}-${slug || "help"}`;
}

function channelOf(service: Service, { id }: TicketRecord): ConversationRecord | undefined {
  return conversationTables(service).conversations.get(id);
}

/** Whoever looks after channels can close a ticket by its channel, and open it again. */
function openChannelOf(service: Service, ticket: TicketRecord): ConversationRecord {
  // The archived mark on the channel decides, not isOpen on the ticket that was passed in. A
  // channel whose record is gone counts as closed as well.
  const channel = channelOf(service, ticket);
  if (channel && !channel.archived) return channel;
  throw new ApiFailure(409, "ticket_closed", "This ticket is already closed.");
}

interface NewChannel {
  panel: PanelRecord | undefined;
  name: string;
  userId: string;
  bot: BotAtWork;
}

/**
 * Writes to the records, so openTicket calls it inside its together. Access is given twice over:
 * the overwrites say who may do what, and the list of members says who is in the channel from the
 * start.
 */
function openChannel(service: Service, org: OrgRecord, { panel, name, userId, bot }: NewChannel) {
  const supportRole = orgTables(service).roles.get(panel?.supportRoleId ?? "");
  // A role that was archived since it was picked is passed over. The ticket still opens, for the
  // moderators alone.
  const supportId = supportRole && !supportRole.archived ? supportRole.id : null;
  const overwrites: Overwrite[] = [
    { subject: memberSubject(userId), allow: [...PART], deny: [] },
    // Whoever picked the role for this could call it themselves.
    { subject: memberSubject(bot.userId), allow: [...PART, "messages.mention_all"], deny: [] },
    ...(supportId === null ? [] : [{ subject: supportId, allow: [...PART], deny: [] }]),
  ];
  // May make a category on the way.
  const categoryId = categoryFor(service, org, panel);
  const channel = channelSettings({ kind: "PRIVATE", autoJoin: false, categoryId, overwrites });
  const { holdersOf } = orgTables(service);
  // Takes whoever holds the role at this moment. Somebody who gets it later isn't made a member
  // here, though the overwrite names the role and not its holders.
  const support = supportId === null ? [] : holdersOf.list({ roleId: supportId }).map((held) => held.userId);
  // Where everybody keeps order, who wants to help joins by themselves.
  const moderators = memberIdsWith(service, org.id, KEEPING_ORDER);
  // A set, because one person can be opener, support and moderator at once and must be a member
  // only once.
  const people = new Set([userId, bot.userId, ...support, ...moderators]);
  const helping = new Set(moderators);
  // Moderators are marked as helping, even one who opened the ticket. Holders of the support role
  // who don't keep order come in without the mark.
  const members = Array.from(people, (id) => {
    return { userId: id, role: "MEMBER", wayIn: helping.has(id) ? "helping" : undefined } as const;
  });
  const conversation = { id: newId("chn"), type: "CHANNEL", orgId: org.id, name, channel } as const;
  return openConversation(service, conversation, members);
}

/**
 * Tries the category of the panel, then the one with the usual name, and makes that one if neither
 * is there. A chosen category that was deleted or belongs to another community is passed over
 * without a failure.
 */
function categoryFor(service: Service, { id: orgId }: OrgRecord, panel: PanelRecord | undefined): string {
  const { categories } = orgTables(service);
  const chosen = categories.get(panel?.categoryId ?? "");
  if (chosen?.orgId === orgId) return chosen.id;
  const known = categories.listBy("orgId", orgId);
  const made = known.find(({ name }) => name === CATEGORY);
  if (made) return made.id;
  // Puts it after the last one: positions 0, 1 and 4 give 5. The leading 0 is for a community
  // without categories, where Math.max would otherwise give -Infinity.
  const position = Math.max(0, ...known.map((category) => category.position + 1));
  return categories.put({ id: newId("cat"), orgId, name: CATEGORY, position, overwrites: [] }).id;
}

/**
 * The button is part of the first message, so the ticket can be closed from inside its channel.
 */
function firstWords(bot: BotAtWork, { openerId, about }: TicketRecord, panel: PanelRecord | undefined) {
  const { service } = bot;
  const opener = mentionOf(service, openerId);
  const role = orgTables(service).roles.get(panel?.supportRoleId ?? "");
  // Only the welcome is filled in. What the opener wrote goes into its line as it is, so
  // placeholders in it stay plain text.
  const welcome = fillPlaceholders(panel?.welcomeMessage ?? "", { user: opener, panel: panel?.name ?? "" });
  // Without a role or a welcome its entry is empty and is filtered out below, so no blank line is
  // left.
  const lines = [`🎫 ${opener}: ${about}`, role && `@${role.name}`, welcome];
  return {
    text: lines.filter(Boolean).join("\n"),
    mentions: [openerId],
    roleMentions: role && [role.id],
    buttons: [{ kind: "action", action: "close_ticket", label: "Close ticket" }],
  };
}

/** Whoever comes second is told that it is closed. */
export function closeTicket(service: Service, { org, userId }: Standing, ticket: TicketRecord): TicketRecord {
  // Throws before anything is written, so a second close neither says nor logs anything.
  const channel = openChannelOf(service, ticket);
  const name = nameIn(service, org.id, userId);
  // Without the bot the channel is still archived and the ticket still closed; only its words, the
  // log lines and the transcript are left out.
  const bot = botAtWork(service, org.id, "tickets");
  // Taken once, so the channel and the ticket carry the same time.
  const now = service.now();
  const closed = service.store.together(() => {
    // Nobody can say anything in a channel that is closed.
    if (bot)
      attempt(bot, "Closed ticket", () =>
        say(service, bot.userId, channel.id, { text: `${name} closed this ticket.` }),
      );
    // This is the mark that openChannelOf looks at, so from here on closing or joining is refused.
    conversationTables(service).conversations.update(channel.id, { archived: true, updatedAt: now });
    log(service, org.id, userId, { action: "channel.archive", target: channel.id, detail: channel.name });
    return ticketTables(service).tickets.update(ticket.id, {
      isOpen: false,
      closedAt: now,
      closedBy: userId,
    });
  });
  announceTicket(service, channel.id);
  if (bot) {
    noteInLog(bot, closed, `🎫 ${name} closed #${channel.name}`);
    // The transcript follows the line about the closing, one message for each part. It goes where
    // noteInLog sends it, so a panel without a log channel gets none.
    if (ticketSettings(service, org.id).transcripts) {
      for (const part of transcriptOf(bot, closed)) noteInLog(bot, closed, part);
    }
  }
  return closed;
}

/**
 * Looks up the log channel anew each time, so a ticket follows a change of that setting while it
 * is open. Nothing is written if the ticket has no panel, or its panel was removed or has no log.
 */
function noteInLog(bot: BotAtWork, { panelId }: TicketRecord, text: string): void {
  const { panels } = ticketSettings(bot.service, bot.orgId);
  const channelId = panels.find(({ id }) => id === panelId)?.logChannelId;
  if (channelId) attempt(bot, "Log line", () => say(bot.service, bot.userId, channelId, { text }));
}

/** What was said, in parts that a message can hold. */
function transcriptOf({ service, orgId }: BotAtWork, { id: conversationId }: TicketRecord): string[] {
  // Asks only for messages with onlyFor null, so what was shown to one person alone stays out of
  // the log.
  const said = conversationTables(service).history.list({ conversationId, onlyFor: null });
  const lines = said.flatMap((message) => {
    const { deleted, senderUserId, payload } = message;
    // An empty list makes flatMap leave the message out altogether, with no blank line in its
    // place.
    if (deleted) return [];
    // The first 16 characters reach to the minute. The time is in UTC, whatever the zone of those
    // who read it.
    const time = new Date(message.serverTs).toISOString().slice(0, 16).replace("T", " ");
    const name = nameIn(service, orgId, senderUserId) ?? "Somebody who left";
    return [`[${time}] ${name}: ${wordsOf(payload)}`];
  });
  const parts: string[] = [];
  for (const line of lines) {
    const last = parts.at(-1);
    // Strictly less leaves room for the line break: 3000 and 999 characters join to exactly 4000,
    // while 3000 and 1000 start a new part. The pop runs before the push, so the longer text takes
    // the place of the last part.
    if (last !== undefined && last.length + line.length < LONGEST_PART) parts.push(`${parts.pop()}\n${line}`);
    else parts.push(line);
  }
  return parts;
}

/**
 * A message with only a file gives just the name of the file, without a space before it.
 */
function wordsOf({ text, attachments = [] }: MessagePayload): string {
  return [text, ...attachments.map(({ name }) => `📎 ${name}`)].filter(Boolean).join(" ");
}

/**
 * Whether the ticket is closed is checked first, so even somebody who is in it already is told so.
 * In an open one, joining twice changes nothing and announces nothing. The route has checked by
 * then that the caller keeps order.
 */
export function joinTicket(service: Service, { userId }: Standing, ticket: TicketRecord): void {
  const channel = openChannelOf(service, ticket);
  if (membershipOf(service, channel.id, userId)) return;
  letIn(service, channel, userId, { wayIn: "helping" });
  announceTicket(service, channel.id);
}

/**
 * Says the message of a panel in its channel and remembers which message that was, so that the
 * panel and its post stay linked.
 */
export function postPanel(service: Service, orgId: string, panelId: string) {
  const bot = ticketBot(service, orgId);
  const settings = ticketSettings(service, orgId);
  const panel = settings.panels.find(({ id }) => id === panelId);
  // An unknown panel and one without a channel get the same answer.
  if (!panel?.postChannelId) throw new ApiFailure(404, "not_found", "Save the panel before you post it.");
  // The button carries the id of the panel, so a press can tell which of several panels it belongs
  // to.
  const said = {
    text: `🎫 ${panel.name}\nNeed help? Open a private channel with our moderators.`,
    buttons: [{ kind: "action", action: "open_ticket", panelId, label: "Open a ticket" }],
  };
  // Handed to say, which supplies the id of the message. Only this panel changes, but the settings
  // are put back whole, from what was read at the start. As postPanel waits for nothing, no other
  // request gets in between.
  const along = ({ id: postedMessageId }: { id: string }) => {
    const panels = settings.panels.map((one) => (one.id === panelId ? { ...one, postedMessageId } : one));
    const known = officialBot(service, orgId, "tickets");
    if (known) officialBotTable(service).put({ ...known, settings: { ...settings, panels } });
  };
  const { id: messageId, conversationId: channelId } = say(service, bot.userId, panel.postChannelId, said, {
    along,
  });
  return { messageId, channelId };
}
