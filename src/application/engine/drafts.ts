/** What has been typed but not sent, kept for each conversation, also when the page ends a moment later. */
import type { DraftDetails } from "../messages/draft-details";
import type { Engine } from "./engine";
import { keepWaiting } from "./messages/keep-waiting";
import { updateSummary } from "./reading/conversation-summaries";

export async function saveDraft(
  engine: Engine,
  conversationId: string,
  draft: string,
  draftDetails?: DraftDetails,
): Promise<void> {
  await updateSummary(engine, conversationId, (summary) => {
    const isSame = summary.draft === draft && !summary.draftDetails && !draftDetails;
    return isSame ? null : { draft, draftDetails };
  });
  await keepWaiting(engine);
}
