/** Fields that are saved together, with everything that comes between typing and having saved. */
import type { ReactNode } from "react";
import { DraftQuestion, type QuestionWords } from "./draft-question";
import { SaveBar, type SaveWords } from "./save-bar";
import type { Draft } from "./use-draft";
import "./draft-form.css";

const USUAL_WORDS = {
  unsaved: "Unsaved changes",
  discard: "Discard changes",
  save: "Save",
  saving: "Saving…",
};

interface DraftFormProps<Value> {
  draft: Draft<Value>;
  /** What the fields are called, to tell which of them somebody else has changed. */
  names: Readonly<Record<keyof Value, string>>;
  /** Why it can't be saved as it is; empty where that needs no words. Said calmly, for somebody may be typing just that. */
  problem?: string | null;
  words?: Partial<SaveWords & QuestionWords>;
  /** Further buttons. */
  actions?: ReactNode;
  children: ReactNode;
}

export function DraftForm<Value extends object>(props: DraftFormProps<Value>) {
  const { draft, names, problem = null, actions, children } = props;
  const words = { ...USUAL_WORDS, ...props.words };
  const unsaved = problem ? `${words.unsaved} · ${problem}` : words.unsaved;
  const isOvertaken = Object.keys(draft.theirs).length > 0;
  return (
    <form
      className="draft-form"
      noValidate
      // The bar at its foot asks before it is left.
      data-unmissed
      onSubmit={(event) => event.preventDefault()}
    >
      {children}
      <SaveBar
        words={{ ...words, unsaved }}
        isDirty={draft.isDirty}
        busy={draft.busy}
        error={draft.error}
        isSaved={draft.isSaved}
        isHeld={problem !== null || isOvertaken}
        onSave={draft.save}
        onDiscard={draft.discard}
        question={<DraftQuestion draft={draft} names={names} words={props.words} />}
      >
        {actions}
      </SaveBar>
    </form>
  );
}
