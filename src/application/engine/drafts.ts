/** What has been typed but not sent, kept for each conversation, also when the page ends a moment later. */
import type { Engine } from "./engine";
import { keepWaiting } from "./messages/keep-waiting";
import { updateSummary } from "./reading/conversation-summaries";

export async function saveDraft(engine: Engine, conversationId: string, draft: string): Promise<void> {
  await updateSummary(engine, conversationId, (summary) => (summary.draft === draft ? null : { draft }));
  await keepWaiting(engine);
}
