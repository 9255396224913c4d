/** The questions that people answer to apply to a public community. Without any, they come in the usual way. */
import { APPLICATION_LIMITS } from "../../../contract/communities/application-records";
import type { Org } from "../../../contract/communities/community-records";
import { isVisibleText } from "../../../contract/text/visible-text";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { useQuestion } from "../../application/ui/dialogs/question";
import { AddButton } from "../../application/ui/forms/add-button";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { RemoveButton } from "../../application/ui/forms/remove-button";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { useRowKeys } from "../../application/ui/settings/row-keys";
import { Card } from "../../application/ui/settings/settings-card";
import { pluralize } from "../../i18n/pluralize";
import { useOrgDraft } from "../settings/org-draft";
import { saveJoinQuestions } from "./moderation-api";
import "./join-questions-card.css";

/**
 * Whether questions are on depends on joinQuestions being set, not on how many there are. The card
 * disappears for a community that isn't public, since nobody applies to a private one.
 */
export function JoinQuestionsCard({ org }: { org: Org }) {
  const count = org.joinQuestions?.length ?? 0;
  if (org.visibility !== "public") return null;
  return (
    <Card
      title="Join questions"
      sub={org.joinQuestions ? `On · ${pluralize(count, "question")}` : "Off · people join the usual way"}
    >
      <p>Ask up to five questions. People answer them to apply, and moderators let them in or decline.</p>
      <QuestionsForm org={org} />
    </Card>
  );
}

/**
 * Trims before testing, so blank fields never reach the server: ["  Why? ", ""] becomes ["Why?"].
 * The order of the rest is kept.
 */
const written = (questions: readonly string[]) => questions.map((text) => text.trim()).filter(isVisibleText);

/**
 * Edits the whole list as one draft. Every keystroke, addition and removal builds a new array and
 * passes it through change, so the array held by the draft is never altered in place.
 */
function QuestionsForm({ org }: { org: Org }) {
  const engine = useEngine();
  const action = useAction();
  const { ask, ui } = useQuestion();
  const draft = useOrgDraft({
    org,
    // Without saved questions the form starts with one empty field, ready to type in.
    read: ({ joinQuestions }): { questions: readonly string[] } => ({
      questions: joinQuestions ?? [""],
    }),
    // Sends the list's revision along when listRevs has one. The cleaned list is both sent and
    // returned, so the draft is told what was saved, without the empty fields.
    save: async ({ questions }, { listRevs }) => {
      await saveJoinQuestions(engine, org.id, written(questions), listRevs?.joinQuestions);
      return { joinQuestions: written(questions) };
    },
  });
  const { questions } = draft.value;
  // Questions have no ids and two may read the same, so the rows take separate keys. With the text
  // as key, typing would remount the field and lose the focus.
  const keys = useRowKeys(questions);
  // Keeps at least one field: removing the last question leaves a single empty one.
  const change = (next: readonly string[]) => draft.change({ questions: next.length > 0 ? next : [""] });
  // Only asks; the request starts after the user confirms. It goes through this form's own action,
  // so a failure shows in the banner above the questions.
  const turnOff = () => {
    const text = "The questions are deleted, and people join the usual way.";
    ask(
      { title: `Turn off applications to ${org.name}?`, text, confirm: "Turn off", danger: true },
      () =>
        void action.run(async () => {
          // null switches applications off, unlike a save of the form, which sends a list.
          await saveJoinQuestions(engine, org.id, null);
          // Comes after the request has succeeded, so a failure leaves the questions in the form
          // as they were.
          draft.follow();
        }),
    );
  };
  return (
    <DraftForm
      draft={draft}
      names={{ questions: "Questions" }}
      problem={written(questions).length === 0 ? "" : null}
      actions={
        org.joinQuestions && (
          <button type="button" className="button secondary small" disabled={action.busy} onClick={turnOff}>
            Turn off applications
          </button>
        )
      }
    >
      <ErrorBanner text={action.error} />
      {questions.map((question, place) => (
        <Question
          key={keys[place]}
          number={place + 1}
          text={question}
          onText={(text) => change(questions.with(place, text))}
          onRemove={() => change(questions.toSpliced(place, 1))}
        />
      ))}
      {questions.length < APPLICATION_LIMITS.questions && (
        <AddButton label="Add a question" onClick={() => change([...questions, ""])} />
      )}
      {ui}
    </DraftForm>
  );
}

interface QuestionProps {
  /**
   * Counts from 1 by position, so it shifts on removal: taking out question 2 of 3 turns the third
   * into "Question 2".
   */
  number: number;
  text: string;
  onText: (text: string) => void;
  onRemove: () => void;
}

function Question({ number, text, onText, onRemove }: QuestionProps) {
  const label = `Question ${number}`;
  return (
    <div className="join-questions-card-question">
      <input
        className="input"
        dir="auto"
        aria-label={label}
        placeholder={label}
        maxLength={APPLICATION_LIMITS.question}
        value={text}
        onChange={(event) => onText(event.target.value)}
      />
      <RemoveButton label={`Remove question ${number}`} onClick={onRemove} />
    </div>
  );
}
