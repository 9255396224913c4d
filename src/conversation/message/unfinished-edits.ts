/**
 * What was being written in a message's place when its field went away. An edit that is refused shows the words of before
 * again; the new ones are still here then.
 */
import { type Engine, engineMemory } from "../../application/engine/engine";
import type { LocalMessage } from "../../application/messages/local-message";

interface UnfinishedEdit {
  text: string;
  /** As it read until then. */
  message: LocalMessage;
  isSaved: boolean;
}

/** By the message. */
export const unfinishedEdits = engineMemory(() => new Map<string, UnfinishedEdit>());

/** The words that their messages haven't got. */
export function editedWordsIn(engine: Engine, conversationId: string): string[] {
  return [...unfinishedEdits(engine).values()]
    .filter(({ message, isSaved }) => message.conversationId === conversationId && !isSaved)
    .filter(({ message, text }) => text.trim() !== message.text)
    .map(({ text }) => text);
}
