/** Why the last post to a conversation was refused, for its text field to show. */
import { useSyncExternalStore } from "react";
import { Listeners } from "../../state/listeners";

export interface ComposerNotice {
  text: string;
  at: number;
}

const notices = new Map<string, ComposerNotice>();
const listeners = new Listeners();

export function setComposerNotice(conversationId: string, text: string): void {
  notices.set(conversationId, { text, at: Date.now() });
  listeners.tell();
}

export function clearComposerNotice(conversationId: string): void {
  if (!notices.delete(conversationId)) return;
  listeners.tell();
}

export function useComposerNotice(conversationId: string): ComposerNotice | null {
  return useSyncExternalStore(listeners.subscribe, () => notices.get(conversationId) ?? null);
}
