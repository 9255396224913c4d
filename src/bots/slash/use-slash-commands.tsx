/** Among the commands of the composer: those of the bots in a community's channel. */
import { type KeyboardEvent, useId, useState } from "react";
import type { SlashCommand } from "../../../contract/bots/command-records";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { UserSummary } from "../../../contract/people/people-records";
import { errorMessageOr } from "../../application/readable-error";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAsyncData } from "../../application/ui/data/async-data";
import { optionId, takeSuggestionKey } from "../../conversation/composer/suggestion-list";
import { SlashCommandList } from "./slash-command-list";
import {
  fetchSlashCommands,
  matchSlashCommands,
  parseSlashCommand,
  postInteraction,
  slashCommandTemplate,
} from "./slash-commands";

interface Place {
  conversation: Conversation;
  text: string;
  setText: (text: string) => void;
  members: readonly UserSummary[];
}

export function useSlashCommands({ conversation, text, setText, members }: Place) {
  const engine = useEngine();
  const listId = useId();
  const hasBots = useServerFeature("bots");
  const { id: channelId, type } = conversation;
  const orgId = hasBots && type === "CHANNEL" ? conversation.orgId : null;
  const isOpen = orgId !== null && text.startsWith("/");
  const load = async () =>
    orgId === null ? [] : fetchSlashCommands(engine, orgId, channelId).catch(() => []);
  const loaded = useAsyncData(async () => (isOpen ? load() : []), [engine, orgId, channelId, isOpen]);
  const commands = loaded.data ?? [];
  const [highlighted, highlight] = useState(0);
  const [dismissed, dismiss] = useState<string | null>(null);
  /** The bot of the command that was picked last, for another may have one of the same name. */
  const [preferredBotId, prefer] = useState<string | null>(null);
  const items = isOpen && text !== dismissed ? matchSlashCommands(commands, text) : [];
  const index = Math.max(0, Math.min(highlighted, items.length - 1));

  const pick = (command: SlashCommand) => {
    prefer(command.botId);
    highlight(0);
    setText(slashCommandTemplate(command));
  };
  const takeKey = (event: KeyboardEvent) =>
    takeSuggestionKey(event, { items, index, onPick: pick, highlight, dismiss: () => dismiss(text) });
  const findUser = (username: string) =>
    members.find((member) => member.username.toLowerCase() === username.toLowerCase())?.id ?? null;
  const run = async (typed: string): Promise<"message" | "kept" | "sent"> => {
    if (orgId === null || !typed.startsWith("/")) return "message";
    const known = commands.length > 0 ? commands : await load();
    const parsed = parseSlashCommand(typed, known, preferredBotId, findUser);
    if (!parsed) return "message";
    if ("problem" in parsed) {
      engine.notice("error", parsed.problem);
      return "kept";
    }
    const { command, options } = parsed;
    try {
      await postInteraction(engine, { channelId, botId: command.botId, command: command.name, options });
      return "sent";
    } catch (error) {
      engine.notice("error", errorMessageOr(error, `Couldn't run /${command.name}.`));
      return "kept";
    }
  };
  return {
    list: <SlashCommandList {...{ items, index, listId }} onPick={pick} />,
    highlighted: items.length > 0 ? { listId, optionId: optionId(listId, index) } : null,
    takeKey,
    run,
  };
}
