/** The commands that bots offer in a channel, and which texts are meant for them: nobody else may read those. */
import type { SlashCommand } from "../../../contract/bots/command-records";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { ApiError } from "../../application/api/api";
import { conversationMembers, listedMembers } from "../../application/engine/conversation-members";
import { type Engine, engineMemory } from "../../application/engine/engine";
import { ReadableError } from "../../application/readable-error";
import { serviceCache } from "../../application/state/service-cache";
import { commandNameIn, fetchSlashCommands } from "./slash-commands";

/** Bots may register others at any moment, and nobody tells of it. */
const FRESH_MS = 3000;

export const channelCommands = serviceCache({
  load: loadCommands,
  follows: "communitiesRev",
  freshMs: FRESH_MS,
});

/** By channel, the names that were offered there: who types one hasn't heard that its bot has left. */
const offeredBefore = engineMemory(() => new Map<string, Set<string>>());

async function loadCommands(engine: Engine, channelId: string): Promise<readonly SlashCommand[]> {
  const orgId = engine.state.get().conversations[channelId]?.orgId;
  const commands = orgId ? await fetchSlashCommands(engine, orgId, channelId) : [];
  const before = offeredBefore(engine).get(channelId) ?? [];
  offeredBefore(engine).set(channelId, new Set([...before, ...commands.map(({ name }) => name)]));
  return commands;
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
  const isOffered = () => lastKnown()?.some(({ name }) => name === typed) ?? false;
  // Without the newest list, the last one stays good.
  if (!isOffered()) await known.fetch(channel.id).catch(() => {});
  const list = lastKnown();
  if (isOffered()) return list;
  if (offeredBefore(engine).get(channel.id)?.has(typed)) throw tellGone(engine, channel.id, typed);
  if (!list && mayHaveBots(engine, channel)) {
    throw new ReadableError(
      `/${typed} may be meant for a bot, and the list of commands can't be loaded. Send it again in a moment.`,
    );
  }
  return null;
}

/** Once: who sends the text again means it for everybody. */
function tellGone(engine: Engine, channelId: string, name: string): ReadableError {
  offeredBefore(engine).get(channelId)?.delete(name);
  return new ReadableError(`/${name} isn't there any more. Send it again to post it for everybody.`);
}

/** For `catch`: the bot may have left since the list came. */
export function heedGone(
  engine: Engine,
  channelId: string,
  name: string,
): (error: unknown) => Promise<never> {
  return async (error) => {
    if (!(error instanceof ApiError && error.code === "command_gone")) throw error;
    await channelCommands(engine).refresh(channelId);
    throw tellGone(engine, channelId, name);
  };
}

function mayHaveBots(engine: Engine, channel: Conversation): boolean {
  const members = listedMembers(channel) ?? conversationMembers(engine).get(channel.id).value;
  return members?.some(({ bot }) => bot) ?? true;
}
