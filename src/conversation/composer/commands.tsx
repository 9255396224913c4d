/**
 * What a text that begins with "/" can do instead of being sent. The bots of a community and its games each add a row to
 * the table; the first that takes a text has it.
 */
import { createElement, Fragment, type KeyboardEvent, type ReactNode } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { UserSummary } from "../../../contract/people/people-records";
import { useSlashCommands } from "../../bots/slash/use-slash-commands";
import { useWordyCommand } from "../../bots/wordy/wordy-command";

export interface CommandPlace {
  conversation: Conversation;
  /** What is in the text field; empty in a thread, where there are no commands. */
  text: string;
  /** Writes another text in the field. */
  setText: (text: string) => void;
  members: readonly UserSummary[];
}

/** "message" leaves the text to be sent, "kept" has told the user what is wrong with it, "sent" has done it. */
export type CommandOutcome = "message" | "kept" | "sent";

export interface Commands {
  /** Suggestions over the text field. */
  list: ReactNode;
  /** The list and its chosen option by their ids, for the field to name them. */
  highlighted?: { listId: string; optionId: string } | null;
  /** Whether the key was meant for the suggestions. */
  takeKey(event: KeyboardEvent): boolean;
  run(text: string): Promise<CommandOutcome>;
}

/** Each is a hook of the composer. */
export const COMMAND_SOURCES: ((place: CommandPlace) => Commands)[] = [useWordyCommand, useSlashCommands];

export function useCommands(place: CommandPlace): Required<Commands> {
  // biome-ignore lint/correctness/useHookAtTopLevel: the table is the same at every render
  const sources = COMMAND_SOURCES.map((useSource) => useSource(place));
  return {
    list: sources.map(({ list }, at) => createElement(Fragment, { key: at }, list)),
    highlighted: sources.find(({ highlighted }) => highlighted)?.highlighted ?? null,
    takeKey: (event) => sources.some((source) => source.takeKey(event)),
    async run(text) {
      for (const source of sources) {
        const outcome = await source.run(text);
        if (outcome !== "message") return outcome;
      }
      return "message";
    },
  };
}
