/** Where the user has put a conversation, and which messages are kept for later. */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import {
  PERSONAL_WORKSPACE,
  type SavedItem,
  type WorkspacePrefs,
} from "../../../contract/conversations/workspace-prefs";

/** The workspace that a conversation is arranged in. */
export function workspaceIdFor({ orgId }: Pick<Conversation, "orgId">): string {
  return orgId ?? PERSONAL_WORKSPACE;
}

type Prefs = WorkspacePrefs | undefined;

/** Where a conversation stands in the sidebar: neither starred nor in a section is the default place. */
export interface Placement {
  starred: boolean;
  sectionId: string | null;
}

export function conversationPlacement(prefs: Prefs, conversationId: string): Placement {
  if (prefs?.starred.includes(conversationId)) return { starred: true, sectionId: null };
  const section = prefs?.sections.find(({ items }) => items.includes(conversationId));
  return { starred: false, sectionId: section?.id ?? null };
}

export function openSavedItems(prefs: Prefs): SavedItem[] {
  return (prefs?.saved ?? []).filter(({ done }) => !done);
}

export function doneSavedItems(prefs: Prefs): SavedItem[] {
  return (prefs?.saved ?? []).filter(({ done }) => done);
}

export function dueSavedItemCount(prefs: Prefs, now = Date.now()): number {
  return openSavedItems(prefs).filter(({ remindAt }) => remindAt !== null && remindAt <= now).length;
}
