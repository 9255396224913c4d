/** What bots say by themselves, such as reminders and news. Nobody has asked for it, so it is held to what people are. */
import * as v from "valibot";
import { say } from "../../bots/speaking";
import { checkSlowMode } from "../../conversations/messages/may-post";
import { memberAccess } from "../../rights/access";
import { checkMayBeHeard, checkUnlocked } from "../../rights/holds";
import type { Routes } from "../../router";
import type { Service } from "../../service";
import { describePost } from "../../webhooks/post-body";
import { signedInBot } from "./bot-records";
import { answerBody } from "./interactions";

/**
 * At most 120 messages in 60 seconds, which is two a second on average, though they may come in a
 * burst.
 */
const POSTS = { times: 120, withinMs: 60_000 };

/**
 * Without "private", because nobody has asked and so there is nobody to whisper to.
 */
const ownPostBody = v.object({ channelId: v.string(), ...v.omit(answerBody, ["private"]).entries });

export function ownPostRoutes(service: Service): Routes {
  return {
    "POST /v2/bot/messages": async (call) => {
      const { channelId, ...said } = await call.json(ownPostBody);
      const bot = signedInBot(service, call);
      const access = memberAccess(service, channelId, bot.id);
      // The key holds the bot's id, so each bot has an allowance of its own. It stands before the
      // checks below, so posts that these refuse have passed through it too.
      service.limits.attempt(`bot ${bot.id}`, POSTS);
      checkMayBeHeard(service, access.conversation.orgId, bot.ownerId);
      checkUnlocked(service, access);
      checkSlowMode(service, access);
      // Said on behalf of the maker, whereas an answer to a command is said for whoever ran it.
      const { id } = say(service, bot.id, channelId, describePost(said), { saidFor: bot.ownerId });
      return { messageId: id };
    },
  };
}
