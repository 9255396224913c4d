/*
 * Edits one onboarding question together with its answers, without keeping any of the typed text
 * itself. Each change builds a new row and hands it upwards: an answer's change goes to the
 * question, which puts the new answer in its place and passes the whole question on to the caller.
 * The caller has to feed the new row back in, or the inputs keep showing the old value.
 */
import { Plus } from "lucide-react";
import { ONBOARDING_LIMITS } from "../../../contract/communities/onboarding-settings";
import { intoNewFields } from "../../application/ui/forms/new-fields";
import { RemoveButton } from "../../application/ui/forms/remove-button";
import type { ChoiceGroup } from "../../application/ui/lists/choice-kinds";
import { useRowKeys } from "../../application/ui/settings/row-keys";
import type { ChannelRow } from "../../community/channels/channel-tree";
import { CHANNEL } from "../../community/pickers/channel-choice";
import { KeptChoice } from "../../community/pickers/kept-choice";
import { ROLE } from "../../community/pickers/role-choice";
import type { RoleChoice } from "../../community/roles/roles-api";
import { type AnswerRow, newAnswer, type QuestionRow } from "./question-rows";
import "./question-editor.css";

/**
 * What the answers can choose from. The question only hands it through, which is why both sets of
 * props extend it.
 */
interface Given {
  roles: readonly ChoiceGroup<RoleChoice>[];
  channels: readonly ChoiceGroup<ChannelRow>[];
}

interface QuestionEditorProps extends Given {
  /**
   * Counted from 1 and used for labels alone. Which row is changed or removed is settled by the
   * caller's callbacks.
   */
  number: number;
  question: QuestionRow;
  onChange: (question: QuestionRow) => void;
  onRemove: () => void;
}

export function QuestionEditor(props: QuestionEditorProps) {
  // Taking the question's own props out leaves exactly roles and channels in the rest, which is
  // then spread onto each answer.
  const { number, question, onChange, onRemove, ...given } = props;
  const { title, single, required, options } = question;
  // An answer that was never saved has no id, and its index would shift when an earlier row is
  // removed, handing one row's focus to another. The keys run parallel to options and are read by
  // place.
  const keys = useRowKeys(options);
  const name = `Question ${number}`;
  // Each change gives back only the field it concerns, and the handler lays it over the question.
  // Ticking "Required" yields { required: true } and leaves title, single and options as they
  // were.
  const checks = [
    { label: "One answer only", checked: single, change: (on: boolean) => ({ single: on }) },
    { label: "Required", checked: required, change: (on: boolean) => ({ required: on }) },
  ];
  return (
    <section className="question-editor" aria-label={name}>
      <div className="question-editor-line">
        <RemoveButton label={`Remove question ${number}`} onClick={onRemove} />
        <input
          className="input"
          dir="auto"
          aria-label={name}
          placeholder="What brings you here?"
          maxLength={ONBOARDING_LIMITS.title}
          value={title}
          onChange={(event) => onChange({ ...question, title: event.target.value })}
        />
      </div>
      <div className="question-editor-checks">
        {checks.map(({ label, checked, change }) => (
          <label key={label} className="check">
            <input
              type="checkbox"
              checked={checked}
              onChange={(event) => onChange({ ...question, ...change(event.target.checked) })}
            />
            {label}
          </label>
        ))}
      </div>
      {options.map((answer, place) => (
        <AnswerEditor
          key={keys[place]}
          number={place + 1}
          answer={answer}
          {...given}
          onChange={(next) => onChange({ ...question, options: options.with(place, next) })}
          onRemove={() => onChange({ ...question, options: options.toSpliced(place, 1) })}
        />
      ))}
      {options.length < ONBOARDING_LIMITS.options && (
        <button
          type="button"
          className="button plain small question-editor-add"
          onClick={intoNewFields(() => onChange({ ...question, options: [...options, newAnswer()] }))}
        >
          <Plus size={14} aria-hidden />
          Add an answer
        </button>
      )}
    </section>
  );
}

interface AnswerEditorProps extends Given {
  /**
   * Counted from 1 within its question, so each question has its own "Answer 1".
   */
  number: number;
  answer: AnswerRow;
  /**
   * Gets the whole answer, not just the changed field. As the old row is spread first, a saved
   * answer keeps its id while it is edited.
   */
  onChange: (answer: AnswerRow) => void;
  onRemove: () => void;
}

/**
 * The row holds lists of roles and channels, while each picker deals in a single id. It shows the
 * first entry, or null for an empty list, and a choice writes the list anew: picking r3 gives
 * ["r3"], and picking "No role" gives []. Editing the title or the emoji leaves both lists
 * untouched.
 */
function AnswerEditor({ number, answer, roles, channels, onChange, onRemove }: AnswerEditorProps) {
  const { emoji, title, roleIds, channelIds } = answer;
  return (
    <div className="question-editor-answer">
      <input
        className="input emoji"
        aria-label="Emoji"
        placeholder="🙂"
        maxLength={ONBOARDING_LIMITS.emoji}
        value={emoji}
        onChange={(event) => onChange({ ...answer, emoji: event.target.value })}
      />
      <input
        className="input"
        dir="auto"
        aria-label={`Answer ${number}`}
        placeholder="Painting"
        maxLength={ONBOARDING_LIMITS.title}
        value={title}
        onChange={(event) => onChange({ ...answer, title: event.target.value })}
      />
      <KeptChoice
        label="Gives the role"
        kind={ROLE}
        from={roles}
        id={roleIds[0] ?? null}
        none="No role"
        unseen="Another role"
        onChoose={(id) => onChange({ ...answer, roleIds: id === null ? [] : [id] })}
      />
      <KeptChoice
        label="Opens the channel"
        kind={CHANNEL}
        from={channels}
        id={channelIds[0] ?? null}
        none="No channel"
        unseen="Another channel"
        onChoose={(id) => onChange({ ...answer, channelIds: id === null ? [] : [id] })}
      />
      <RemoveButton label={`Remove answer ${number}`} onClick={onRemove} />
    </div>
  );
}
