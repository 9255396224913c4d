/**
 * What was being written in a message's place when its field went away. An edit that is refused shows the words of before
 * again; the new ones are still here then.
 */
import { type Engine, engineMemory } from "../../application/engine/engine";
import type { LocalMessage } from "../../application/messages/local-message";
import type { MessageWindow } from "../../application/state/app-state";
import { dialogWordsIn } from "../dialog-words";

interface UnfinishedEdit {
  text: string;
  /** As it read until then. */
  message: LocalMessage;
  isSaved: boolean;
}

/** By the message. */
export const unfinishedEdits = engineMemory(() => new Map<string, UnfinishedEdit>());

/** What still waited to be sent, or couldn't be. */
export function unsentIn(window: MessageWindow | undefined): string[] {
  const unsent = window?.items.filter(({ outgoing, serverTs }) => outgoing && serverTs === null) ?? [];
  return unsent.map(({ text }) => text).filter((text) => text.trim() !== "");
}

/** All that was written for a conversation beside its message boxes, and that it hasn't got. */
export function otherWordsIn(engine: Engine, conversationId: string): string[] {
  const edited = [...unfinishedEdits(engine).values()]
    .filter(({ message, isSaved }) => message.conversationId === conversationId && !isSaved)
    .filter(({ message, text }) => text.trim() !== message.text)
    .map(({ text }) => text);
  return [...edited, dialogWordsIn(engine, conversationId)].filter((text) => text.trim() !== "");
}
