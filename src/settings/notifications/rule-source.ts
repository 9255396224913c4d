/*
 * Names the rule that decides about a conversation by trying them from strongest to weakest, and
 * the first that applies is the answer.
 */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import {
  chosenCategoryLevel,
  chosenNotifyLevel,
  communityMutedUntil,
  conversationMutedUntil,
} from "../../../contract/conversations/notify-rules";
import type { WorkspacePrefs } from "../../../contract/conversations/workspace-prefs";

/** Which of the user's rules decides how loudly a conversation calls. `prefs` are those of its workspace. */
export function ruleSource(
  prefs: WorkspacePrefs | undefined,
  { id, orgId, categoryId }: Pick<Conversation, "id" | "orgId" | "categoryId">,
  now = Date.now(),
): string {
  if (conversationMutedUntil(prefs, id, now) !== null) return "Conversation pause";
  if (communityMutedUntil(prefs, now) !== null) return "Community pause";
  if (chosenNotifyLevel(prefs, id)) return "Conversation override";
  if (chosenCategoryLevel(prefs, categoryId)) return "Category default";
  // Nothing was paused or chosen. Without an `orgId` there is no community whose default could
  // apply, so a direct conversation ends at "Default".
  return orgId ? "Community default" : "Default";
}
