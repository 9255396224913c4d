/**
 * What was being written in a message's place when its field went away. An edit that is refused shows the words of before
 * again; the new ones are still here then.
 */
import { holdPageFor } from "../../application/account/account-hold";
import { type Engine, engineMemory } from "../../application/engine/engine";
import type { LocalMessage } from "../../application/messages/local-message";
import type { AppState } from "../../application/state/app-state";

interface UnfinishedEdit {
  text: string;
  /** As it read until then. */
  message: LocalMessage;
  isSaved: boolean;
}

/** By the message. */
export const unfinishedEdits = engineMemory((engine) => {
  const edits = new Map<string, UnfinishedEdit>();
  holdPageFor(engine, (state) => [...edits.values()].some((edit) => isPossible(state, edit) && isOpen(edit)));
  return edits;
});

const isOpen = ({ text, message, isSaved }: UnfinishedEdit) => !isSaved && text !== message.text;

/** A message that is deleted or was rewritten elsewhere takes no more of it. */
function isPossible({ conversations, messages }: AppState, { message }: UnfinishedEdit): boolean {
  const { id, conversationId } = message;
  const current = messages[conversationId]?.items.find((other) => other.id === id) ?? message;
  return conversationId in conversations && !current.deleted && current.text === message.text;
}

/** The words that their messages haven't got. */
export function editedWordsIn(engine: Engine, conversationId: string): string[] {
  const edits = [...unfinishedEdits(engine).values()].filter(isOpen);
  return edits.filter(({ message }) => message.conversationId === conversationId).map(({ text }) => text);
}
