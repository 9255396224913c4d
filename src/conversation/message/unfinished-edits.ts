/**
 * What was being written in a message's place when its field went away. An edit that is refused shows the words of before
 * again; the new ones are still here then.
 */
import { holdPageFor } from "../../application/account/account-hold";
import { engineMemory } from "../../application/engine/engine";
import type { LocalMessage } from "../../application/messages/local-message";
import type { AppState } from "../../application/state/app-state";

interface UnfinishedEdit {
  text: string;
  /** As it read until then. */
  message: LocalMessage;
  isSaved: boolean;
}

/** By the message. They are there again when it is edited again, but not after the page. */
export const unfinishedEdits = engineMemory((engine) => {
  const edits = new Map<string, UnfinishedEdit>();
  holdPageFor(engine, (state) => [...edits.values()].some((edit) => isUnsaved(edit) && isOpen(state, edit)));
  return edits;
});

const isUnsaved = ({ isSaved, text, message }: UnfinishedEdit) => !isSaved && text.trim() !== message.text;

function isOpen({ conversations, messages }: AppState, { message }: UnfinishedEdit): boolean {
  const { id, conversationId } = message;
  const shown = messages[conversationId]?.items.find((item) => item.id === id);
  return conversationId in conversations && !shown?.deleted;
}
