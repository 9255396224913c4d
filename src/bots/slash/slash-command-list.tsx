/*
 * Draws the bot commands that are suggested in the composer, handing the list itself to
 * SuggestionList and adding only the row for a command.
 */
import { Bot } from "lucide-react";
import type { CommandOption, SlashCommand } from "../../../contract/bots/command-records";
import { SuggestionList, type Suggestions } from "../../conversation/composer/suggestion-list";
import "./slash-command-list.css";

/**
 * The key joins bot and name, because two bots may offer a command of the same name.
 */
export function SlashCommandList(suggestions: Suggestions<SlashCommand>) {
  return (
    <SuggestionList
      {...suggestions}
      label="Bot commands"
      className="slash-command-list"
      keyOf={({ botId, name }) => `${botId} ${name}`}
    >
      {(command) => (
        <>
          <Bot size={20} aria-hidden />
          <span className="two-lines">
            <strong dir="ltr">
              /{command.name} <small>{command.options.map(describeOption).join(" ")}</small>
            </strong>
            <small dir="auto">{command.description}</small>
          </span>
          <small dir="auto">{command.botDisplayName}</small>
        </>
      )}
    </SuggestionList>
  );
}

/**
 * A required "sides" reads "sides:" and an optional one "[sides:]", close to how it is typed.
 */
function describeOption({ name, required }: CommandOption): string {
  return required ? `${name}:` : `[${name}:]`;
}
