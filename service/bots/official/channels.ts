/** The channels that bots are set up to post in, and what keeps them from it. */
import { checkPlace } from "../../conversations/messages/may-post";
import { ApiFailure, unlessRefused } from "../../failure";
import { memberAccess, membershipOf, visibleConversation } from "../../rights/access";
import { channelsIn } from "../../rights/org-members";
import type { ConversationRecord } from "../../rights/records";
import { Standings } from "../../rights/standing";
import { placeTables } from "../../rights/tables";
import type { Service } from "../../service";
import type { BotAtWork, Check } from "./at-work";

/**
 * Finds channels that a bot can be set up to post in, and puts into words what stops it.
 * textChannel is the gate for the rest: the channel must belong to this community, carry text and
 * not be for voice. obstacle then goes from the channel's existence through archiving and
 * membership to a trial of the posting rules, and stops at the first problem. checkChannel makes a
 * check of the result, and holds back the channel's name from an asker who can't see it.
 */
export function textChannel(service: Service, orgId: string, id: string): ConversationRecord | null {
  const conversation = placeTables(service).conversations.get(id);
  const { voice, format } = conversation?.channel ?? {};
  return conversation?.orgId === orgId && !voice && format === "text" ? conversation : null;
}

/** The community's #general. */
export function generalChannel(service: Service, orgId: string): ConversationRecord | null {
  // Several channels may bear the name, so the first of them that is a text channel is taken.
  const named = channelsIn(service, orgId).filter(({ name, archived }) => name === "general" && !archived);
  return named.find(({ id }) => textChannel(service, orgId, id)) ?? null;
}

/** Why the bot can't post there; null when it can. */
function obstacle({ service, orgId, userId }: BotAtWork, channelId: string): string | null {
  const channel = textChannel(service, orgId, channelId);
  if (!channel) return "The channel isn't there any more. Pick another.";
  const place = `#${channel.name}`;
  if (channel.archived) return `${place} is archived`;
  const member = membershipOf(service, channelId, userId);
  // Being a member isn't enough: roles or overwrites can still hide the channel from the bot.
  if (!member || !new Standings(service, userId).sees(channel, member)) {
    return `The bot isn't in ${place}. Add it there like a person.`;
  }
  try {
    // A trial with a harmless text, where only a thrown refusal matters. memberAccess stands
    // inside the try as well, so its refusals count too.
    checkPlace(service, memberAccess(service, channelId, userId), { type: "text", text: "Hello" });
    return null;
  } catch (error) {
    // Other errors are faults of the service, not an answer about rights, and go on to the caller.
    if (error instanceof ApiFailure) return `The bot may not post in ${place}. Give it a role that may.`;
    throw error;
  }
}

/** `otherwise` says what holds while no channel is picked, and whether that will do. */
export function checkChannel(
  bot: BotAtWork,
  label: string,
  channelId: string | null,
  otherwise: Omit<Check, "label">,
): Check {
  if (channelId === null) return { label, ...otherwise };
  const problem = obstacle(bot, channelId);
  const channel = textChannel(bot.service, bot.orgId, channelId);
  const ok = problem === null;
  // The asker still learns whether it works, but neither name nor reason. A channel that is gone
  // skips this, as its message names nothing.
  if (channel && !isSeenByAsker(bot, channelId)) {
    return { label, ok, detail: `The bot ${ok ? "posts" : "can't post"} in a channel that you don't see` };
  }
  return { label, ok, detail: problem ?? `#${channel?.name} can be posted in` };
}

/** Whoever looks after the bots may not see all channels. */
function isSeenByAsker({ service, askedBy }: BotAtWork, channelId: string): boolean {
  // Without an asker the channel counts as unseen, so the name stays out.
  return (
    askedBy !== undefined && unlessRefused(() => visibleConversation(service, channelId, askedBy)) !== null
  );
}
