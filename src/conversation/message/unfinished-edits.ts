/**
 * What was being written in a message's place when its field went away. An edit that is refused shows the words of before
 * again; the new ones are still here then.
 */
import { holdPageFor } from "../../application/account/account-hold";
import { type Engine, engineMemory } from "../../application/engine/engine";
import type { LocalMessage } from "../../application/messages/local-message";
import type { AppState, MessageWindow } from "../../application/state/app-state";
import { dialogWordsIn } from "../dialog-words";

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

/** What still waited to be sent, or couldn't be. */
export function unsentIn(window: MessageWindow | undefined): string[] {
  const unsent = window?.items.filter(({ outgoing, serverTs }) => outgoing && serverTs === null) ?? [];
  return unsent.map(({ text }) => text).filter((text) => text.trim() !== "");
}

/** All that was written for a conversation beside its message boxes, and that it hasn't got. */
export function otherWordsIn(engine: Engine, conversationId: string): string[] {
  const edited = [...unfinishedEdits(engine).values()]
    .filter((edit) => edit.message.conversationId === conversationId && isUnsaved(edit))
    .map(({ text }) => text);
  return [...edited, dialogWordsIn(engine, conversationId)].filter((text) => text.trim() !== "");
}
