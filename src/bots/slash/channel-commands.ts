/** The commands that bots offer in a channel, and which texts are meant for them: nobody else may read those. */
import type { SlashCommand } from "../../../contract/bots/command-records";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { conversationMembers, listedMembers } from "../../application/engine/conversation-members";
import type { Engine } from "../../application/engine/engine";
import { ReadableError } from "../../application/readable-error";
import { type ServiceCache, serviceCache } from "../../application/state/service-cache";
import { commandNameIn, fetchSlashCommands } from "./slash-commands";

/** Bots may register others at any moment, and nobody tells of it. */
const FRESH_MS = 3000;

interface ChannelCommands {
  commands: readonly SlashCommand[];
  /** The names of those that were there before: who types one of them hasn't heard that its bot has left. */
  gone: readonly string[];
}

export const channelCommands: (engine: Engine) => ServiceCache<ChannelCommands> = serviceCache({
  load: loadCommands,
  follows: "communitiesRev",
  freshMs: FRESH_MS,
});

async function loadCommands(engine: Engine, channelId: string): Promise<ChannelCommands> {
  const orgId = engine.state.get().conversations[channelId]?.orgId;
  const commands = orgId ? await fetchSlashCommands(engine, orgId, channelId) : [];
  const before = channelCommands(engine).get(channelId).value;
  const names = new Set([...(before?.gone ?? []), ...(before?.commands ?? []).map(({ name }) => name)]);
  for (const { name } of commands) names.delete(name);
  return { commands, gone: [...names] };
}

/**
 * The channel's commands where the text is one of them, and null where everybody may read it. Fails while that can't be
 * told.
 */
export async function commandsMeantBy(
  engine: Engine,
  channel: Conversation,
  text: string,
): Promise<readonly SlashCommand[] | null> {
  const typed = commandNameIn(text);
  if (typed === null) return null;
  const known = channelCommands(engine);
  const lastKnown = () => known.get(channel.id).value;
  const isOffered = () => lastKnown()?.commands.some(({ name }) => name === typed) ?? false;
  // Without the newest list, the last one stays good.
  if (!isOffered()) await known.fetch(channel.id).catch(() => {});
  const list = lastKnown();
  if (list && isOffered()) return list.commands;
  if (list?.gone.includes(typed)) throw new ReadableError(`/${typed} isn't there any more.`);
  if (!list && mayHaveBots(engine, channel)) {
    throw new ReadableError(
      `/${typed} may be meant for a bot, and the list of commands can't be loaded. Send it again in a moment.`,
    );
  }
  return null;
}

function mayHaveBots(engine: Engine, channel: Conversation): boolean {
  const members = listedMembers(channel) ?? conversationMembers(engine).get(channel.id).value;
  return members?.some(({ bot }) => bot) ?? true;
}
