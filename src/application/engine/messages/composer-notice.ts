/** Why the last post to a conversation was refused, for its text field to show. */
import { useSyncExternalStore } from "react";

export interface ComposerNotice {
  text: string;
  at: number;
}

const notices = new Map<string, ComposerNotice>();
const listeners = new Set<() => void>();

export function setComposerNotice(conversationId: string, text: string): void {
  notices.set(conversationId, { text, at: Date.now() });
  for (const listener of [...listeners]) listener();
}

export function clearComposerNotice(conversationId: string): void {
  if (!notices.delete(conversationId)) return;
  for (const listener of [...listeners]) listener();
}

export function useComposerNotice(conversationId: string): ComposerNotice | null {
  return useSyncExternalStore(subscribe, () => notices.get(conversationId) ?? null);
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}
