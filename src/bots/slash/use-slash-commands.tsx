/** Among the commands of the composer: those of the bots in a community's channel. */
import { type KeyboardEvent, useId, useState } from "react";
import type { SlashCommand } from "../../../contract/bots/command-records";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { UserSummary } from "../../../contract/people/people-records";
import { errorMessageOr, ReadableError } from "../../application/readable-error";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useServed } from "../../application/state/use-served";
import { optionId, takeSuggestionKey } from "../../conversation/composer/suggestion-list";
import { channelCommands } from "./channel-commands";
import { SlashCommandList } from "./slash-command-list";
import {
  commandNameIn,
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
  const { id: channelId, type, orgId } = conversation;
  // Anywhere but in a community's channel on a server with bots, this stays false, and then no
  // suggestions appear and run hands every text back as a "message".
  const isActive = hasBots && type === "CHANNEL" && orgId !== null;
  const isOpen = isActive && text.startsWith("/");
  // The channel is passed as key while the text begins with "/"; for other texts the key is null.
  const commands = useServed(channelCommands, isOpen ? channelId : null).value ?? [];
  const [highlighted, highlight] = useState(0);
  // Holds the text as it stood when the list was dismissed, so one more typed character makes the
  // two differ and the list comes back.
  const [dismissed, dismiss] = useState<string | null>(null);
  /** The bot of the command that was picked last, for another may have one of the same name. */
  const [preferredBotId, prefer] = useState<string | null>(null);
  const items = isOpen && text !== dismissed ? matchSlashCommands(commands, text) : [];
  // Typing can shorten the list below the highlighted row: with 5 highlighted and 3 items left
  // this gives 2, and with no items 0 instead of -1.
  const index = Math.max(0, Math.min(highlighted, items.length - 1));

  // The template puts a space after the name, which matchSlashCommands doesn't accept, so the list
  // closes by itself after a pick.
  const pick = (command: SlashCommand) => {
    prefer(command.botId);
    highlight(0);
    setText(slashCommandTemplate(command));
  };
  const takeKey = (event: KeyboardEvent) =>
    takeSuggestionKey(event, { items, index, onPick: pick, highlight, dismiss: () => dismiss(text) });
  // An unknown username gives null, which parseSlashCommand turns into a problem about that
  // option.
  const findUser = (username: string) =>
    members.find((member) => member.username.toLowerCase() === username.toLowerCase())?.id ?? null;
  // "message" leaves the text to be sent as usual, "sent" means the bot was asked, and "kept"
  // means that it failed and a notice told why.
  const run = async (typed: string): Promise<"message" | "kept" | "sent"> => {
    if (!isActive || commandNameIn(typed) === null) return "message";
    // Without the list, the text is a message like any other.
    const known =
      commands.length > 0
        ? commands
        : await channelCommands(engine)
            .fetch(channelId)
            .catch(() => []);
    const parsed = parseSlashCommand(typed, known, preferredBotId, findUser);
    if (!parsed) return "message";
    try {
      // Thrown so that a badly written option and a failed request end in the same catch.
      if ("problem" in parsed) throw new ReadableError(parsed.problem);
      const { botId, name } = parsed.command;
      await postInteraction(engine, { channelId, botId, command: name, options: parsed.options });
      return "sent";
    } catch (error) {
      engine.notice("error", errorMessageOr(error, `Couldn't run /${commandNameIn(typed)}.`));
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
