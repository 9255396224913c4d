import { summarizeConversationCall } from "../../application/lists/conversation-lists";
import type { AppState } from "../../application/state/app-state";
import type { Question } from "../../application/ui/dialogs/question";
import { pluralize } from "../../i18n/pluralize";

/** An archived channel can be restored, but not what people were saying in its call. Null where nobody is talking. */
export function archiveQuestion(state: AppState, id: string, name: string): Question | null {
  const people = summarizeConversationCall(state, id)?.people ?? [];
  if (people.length === 0) return null;
  return {
    title: `Archive #${name}?`,
    text: `${pluralize(people.length, "person is", "people are")} talking in it. Their call ends.`,
    confirm: "Archive",
    danger: true,
  };
}
