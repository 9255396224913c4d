import { Bot } from "lucide-react";
import type { CommandOption, SlashCommand } from "./command-records";
import "./slash-command-list.css";

interface SlashCommandListProps {
  items: readonly SlashCommand[];
  /** The highlighted one. */
  index: number;
  listId: string;
  optionId: (index: number) => string;
  onPick: (command: SlashCommand) => void;
}

export function SlashCommandList({ items, index, listId, optionId, onPick }: SlashCommandListProps) {
  if (items.length === 0) return null;
  return (
    <div id={listId} className="composer-list slash-command-list" role="listbox" aria-label="Bot commands">
      {items.map((command, at) => (
        <button
          key={`${command.botId} ${command.name}`}
          id={optionId(at)}
          type="button"
          className="list-row"
          role="option"
          tabIndex={-1}
          aria-selected={at === index}
          // The focus stays in the text field.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => onPick(command)}
        >
          <Bot size={20} aria-hidden />
          <span className="two-lines">
            <strong dir="ltr">
              /{command.name} <small>{command.options.map(describeOption).join(" ")}</small>
            </strong>
            <small dir="auto">{command.description}</small>
          </span>
          <small dir="auto">{command.botDisplayName}</small>
        </button>
      ))}
    </div>
  );
}

function describeOption({ name, required }: CommandOption): string {
  return required ? `${name}:` : `[${name}:]`;
}
