/** The road of a slash command: a person asks, the bot's program fetches it, and answers that person alone or everybody. */
import * as v from "valibot";
import { signedInUser } from "../../accounts/sessions";
import { say } from "../../bots/speaking";
import { checkMessage } from "../../conversations/messages/may-post";
import { ApiFailure } from "../../failure";
import { memberAccess, visibleConversation } from "../../rights/access";
import { checkMayBeHeard } from "../../rights/holds";
import { orgMemberId } from "../../rights/standing";
import { orgTables } from "../../rights/tables";
import type { Routes } from "../../router";
import { digest } from "../../secrets";
import type { Service } from "../../service";
import { describePost, postBody } from "../../webhooks/post-body";
import { isMakerHeard, type OwnBotRecord, ownBotTable, signedInBot } from "./bot-records";
import { optionProblem, optionValues } from "./command-form";
import { isWithin } from "./commands";
import { type Interaction, pendingInteractionsOf } from "./pending-interactions";

/**
 * Longest time in seconds that one request for news is held open; a program asks again after it.
 */
const LONGEST_WAIT_S = 30;
const LONGEST_ANSWER = 4000;

const askBody = v.object({
  channelId: v.string(),
  botId: v.string(),
  command: v.string(),
  options: v.optional(optionValues, {}),
});

/**
 * Also the base for messages that bots send unasked, which take these fields without "private". A
 * change here changes both.
 */
export const answerBody = v.object({
  content: v.optional(v.pipe(v.string(), v.trim(), v.maxLength(LONGEST_ANSWER)), ""),
  /** Only whoever ran the command sees it. */
  private: v.optional(v.boolean(), false),
  ...v.pick(postBody, ["embeds", "buttons"]).entries,
});
type AnswerBody = v.InferOutput<typeof answerBody>;

export function interactionRoutes(service: Service): Routes {
  // One queue per service, shared by the three routes: the first puts questions in and wakes the
  // waiting program, the second hands them out, the third answers them.
  const pending = pendingInteractionsOf(service);
  return {
    "POST /v2/interactions": async (call) => {
      const { channelId, botId, command: name, options } = await call.json(askBody);
      const { user } = signedInUser(service, call);
      const access = memberAccess(service, channelId, user.id);
      // The answer may stand where all read it, so whoever can't write there can't have it written either.
      checkMessage(service, access, { type: "text", text: `/${name}` });
      const bot = ownBotTable(service).get(botId);
      // Becomes falsy when the bot is unknown, isn't in this channel or has no such command. All
      // three end in the same 404.
      const command =
        bot && isWithin(service, bot, channelId) && bot.commands.find((one) => one.name === name);
      if (!command) throw new ApiFailure(404, "command_gone", `/${name} isn't there any more.`);
      const { orgId } = access.conversation;
      // In a conversation outside any community nobody counts as a member.
      const isMember = (id: string) =>
        orgId !== null && orgTables(service).members.get(orgMemberId(orgId, id)) !== undefined;
      const problem = optionProblem(command, options, isMember);
      if (problem) throw new ApiFailure(400, "invalid_options", problem);
      // A bot whose maker isn't heard looks just like one whose program is off, so the person
      // asking doesn't learn the difference.
      if (!isMakerHeard(service, orgId, bot) || !pending.isThere(botId)) throw isAway(service, botId);
      // This only queues the question. The ok says that it was passed on; the answer comes later
      // by itself.
      pending.ask({ botId, userId: user.id, channelId, command: name, options });
      return { ok: true };
    },

    "GET /v2/bot/interactions": async (call) => {
      const { socket } = call.request;
      const seconds = Number(call.url.searchParams.get("wait")) || 0;
      // 45 becomes 30 and waits 30,000 ms, -5 becomes 0, and a missing or unreadable number was
      // turned into 0 above. With 0 the request answers at once.
      const waitMs = Math.min(Math.max(seconds, 0), LONGEST_WAIT_S) * 1000;
      await pending.news(signedInBot(service, call).id, waitMs, socket);
      // Its token may have been replaced meanwhile. And nobody is left to hear what is sent to a closed connection.
      const bot = signedInBot(service, call);
      // Taking marks questions as handed over for good, so it must not happen for a closed
      // connection: they stay in the queue for the program's next request.
      const news = socket.destroyed ? [] : pending.take(bot.id);
      // Nor does it learn what was said to it where it isn't any more.
      const meant = news.filter(({ channelId }) => isWithin(service, bot, channelId));
      return { interactions: meant.flatMap((interaction) => describe(service, bot, interaction)) };
    },

    "POST /v2/bot/interactions/:interaction/reply": async (call) => {
      const body = await call.json(answerBody);
      const bot = signedInBot(service, call);
      const interaction = pending.get(call.param("interaction"));
      // Covers an id that is unknown or over as well as the question of another bot, since
      // undefined never equals the bot's id. A bot can't tell these cases apart.
      if (interaction?.botId !== bot.id) {
        const message = "Nobody waits for this answer any more. A bot has three minutes for it.";
        throw new ApiFailure(404, "interaction_over", message);
      }
      // Made from the checked body, in which defaults are filled in: leaving out "private" and
      // sending false give the same digest.
      const answer = digest(JSON.stringify(body));
      // The digest is set only after the reply went through. If that throws, the answer stays null
      // and the program can try again with a corrected one. Nothing is awaited in between, so two
      // requests at once can't both reply.
      if (interaction.answer === null) {
        reply(service, bot, interaction, body);
        interaction.answer = answer;
      }
      // The same again comes from a program to which the first answer got lost.
      if (interaction.answer === answer) return { ok: true };
      throw new ApiFailure(409, "already_answered", "The bot has answered this already.");
    },
  };
}

function isAway({ users }: Service, botId: string): ApiFailure {
  const name = users.get(botId)?.displayName;
  return new ApiFailure(409, "bot_away", `${name} isn't running right now. Try again later.`);
}

function reply(service: Service, bot: OwnBotRecord, interaction: Interaction, body: AnswerBody): void {
  const { userId, channelId } = interaction;
  const { content, embeds, buttons } = body;
  // Rights are looked up anew, because up to minutes lie between question and answer, and the bot
  // or its maker may have lost them.
  const { conversation } = memberAccess(service, channelId, bot.id);
  checkMayBeHeard(service, conversation.orgId, bot.ownerId);
  if (!body.private) {
    say(service, bot.id, channelId, describePost({ content, embeds, buttons }), { saidFor: userId });
    return;
  }
  // The content is already trimmed, so one of only spaces is refused too. Embeds and buttons are
  // refused instead of dropped, as a whisper carries nothing but text.
  if (!content || embeds || buttons) {
    throw new ApiFailure(400, "invalid_request", "A private answer is a text, without boxes or buttons.");
  }
  // They may have left the channel since.
  visibleConversation(service, channelId, userId);
  whisper(service, interaction, content);
}

/**
 * Goes to the connections of the person who asked and isn't stored here, so it never becomes a
 * message of the channel.
 */
function whisper(service: Service, interaction: Interaction, content: string): void {
  const { id, userId, channelId, botId, command } = interaction;
  service.realtime.sendToUsers([userId], {
    t: "interaction.reply",
    interactionId: id,
    conversationId: channelId,
    botId,
    command,
    content,
    at: service.now(),
  });
}

/** Whoever has waited in vain is told so. */
export function endOldInteractions(service: Service): void {
  // Clearing also removes questions that were answered but gives back only the unanswered ones, so
  // nobody gets this after a real answer. It has to be called regularly, since questions don't end
  // by themselves.
  for (const interaction of pendingInteractionsOf(service).clear()) {
    whisper(service, interaction, "No answer came. Try again later.");
  }
}

/**
 * Gives a list of one, or an empty one when the person who asked no longer has an account, so that
 * flatMap leaves the question out.
 */
function describe(service: Service, bot: OwnBotRecord, interaction: Interaction) {
  const { id, command, options, channelId, userId } = interaction;
  const [user] = describePeople(service, [userId]);
  if (!user) return [];
  // The bot may have registered other commands since the question was asked. If this one is gone,
  // its options are still passed on, only without the people named in them.
  const known = bot.commands.find(({ name }) => name === command)?.options ?? [];
  const named = known.flatMap(({ name, type }) => (type === "user" ? String(options[name] ?? "") : []));
  return { id, command, options, channelId, user, people: describePeople(service, named) };
}

function describePeople({ users }: Service, ids: readonly string[]) {
  // Somebody named in two options is described once, and ids without a user are left out.
  return [...new Set(ids)].flatMap((id) => {
    const user = users.get(id);
    return user ? { id, username: user.username, displayName: user.displayName } : [];
  });
}
