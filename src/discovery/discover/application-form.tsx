/** What a community asks of people who would like to come in. */
import { useId, useState } from "react";
import { APPLICATION_LIMITS } from "../../../contract/communities/application-records";
import { useEngine } from "../../application/state/engine-context";
import { type Action, useAction } from "../../application/ui/data/action";
import { TextArea } from "../../application/ui/forms/text-area";
import { applyToCommunity } from "./discover-api";

export interface Application {
  formId: string;
  isOpen: boolean;
  setOpen: (isOpen: boolean) => void;
  /** By the places of the questions. They stay until they have been sent, also while the form is closed. */
  answers: Readonly<Record<number, string>>;
  setAnswers: (answers: Readonly<Record<number, string>>) => void;
  /** There are answers that would be lost with the dialog. */
  isWritten: boolean;
  send: (questions: readonly string[]) => void;
  /** Everything that this community is asked for, one thing after the other. */
  action: Action;
  onChanged: () => void;
}

export function useApplication(orgId: string, onChanged: () => void): Application {
  const engine = useEngine();
  const action = useAction();
  const formId = useId();
  const [isOpen, setOpen] = useState(false);
  const [answers, setAnswers] = useState<Readonly<Record<number, string>>>({});
  const send = (questions: readonly string[]) => {
    const given = questions.map((_, place) => answers[place] ?? "");
    const isWhole = given.every((answer) => answer.trim() !== "");
    action.submit(isWhole ? null : "Answer every question.", async () => {
      setOpen(false);
      await applyToCommunity(engine, orgId, given);
      setAnswers({});
      onChanged();
    });
  };
  const isWritten = Object.values(answers).some((answer) => answer.trim() !== "");
  return { formId, isOpen, setOpen, answers, setAnswers, isWritten, send, action, onChanged };
}

interface ApplicationQuestionsProps {
  application: Application;
  questions: readonly string[];
}

export function ApplicationQuestions({ application, questions }: ApplicationQuestionsProps) {
  const { formId, isOpen, answers, setAnswers, send } = application;
  if (!isOpen) return null;
  return (
    <form
      id={formId}
      className="forms-step"
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        send(questions);
      }}
    >
      {questions.map((question, place) => (
        <TextArea
          // biome-ignore lint/suspicious/noArrayIndexKey: an answer belongs to the place of its question
          key={place}
          label={question}
          rows={2}
          maxLength={APPLICATION_LIMITS.answer}
          autoFocus={place === 0}
          value={answers[place] ?? ""}
          onValue={(answer) => setAnswers({ ...answers, [place]: answer })}
        />
      ))}
    </form>
  );
}
