/** Fields that are saved together, with everything that comes between typing and having saved. */
import type { ReactNode } from "react";
import { SaveBar, type SaveWords } from "./save-bar";
import type { Draft } from "./use-draft";
import "./draft-form.css";

const USUAL_WORDS = {
  unsaved: "Unsaved changes",
  discard: "Discard changes",
  save: "Save",
  saving: "Saving…",
  overtaken: "This was changed elsewhere meanwhile. What you typed is kept.",
  takeTheirs: "Use what is saved",
};

interface DraftFormProps<Value> {
  draft: Draft<Value>;
  /** What the fields are called, to tell which of them somebody else has changed. */
  names: Readonly<Record<keyof Value, string>>;
  /** Why it can't be saved as it is; empty where that needs no words. Said calmly, for somebody may be typing just that. */
  problem?: string | null;
  words?: Partial<typeof USUAL_WORDS & SaveWords>;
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
        question={isOvertaken && <Overtaken draft={draft} names={names} words={words} />}
      >
        {actions}
      </SaveBar>
    </form>
  );
}

interface OvertakenProps<Value> {
  draft: Draft<Value>;
  names: DraftFormProps<Value>["names"];
  words: typeof USUAL_WORDS;
}

function Overtaken<Value extends object>({ draft, names, words }: OvertakenProps<Value>) {
  const fields = Object.keys(draft.theirs) as (keyof Value)[];
  return (
    <div className="banner warning draft-form-overtaken" role="alert">
      <p>{words.overtaken}</p>
      <ul>
        {fields.map((field) => (
          <li key={String(field)} dir="auto">
            {describeChange(names[field], draft.theirs[field])}
          </li>
        ))}
      </ul>
      <button type="button" className="button secondary small" onClick={draft.takeTheirs}>
        {words.takeTheirs}
      </button>
      <button type="button" className="button secondary small" onClick={draft.keepMine}>
        Keep mine
      </button>
    </div>
  );
}

/** Lists and choices would say little as a line of text. */
function describeChange(name: string, value: unknown): string {
  if (value === null || value === "") return `${name}: nothing now`;
  return typeof value === "string" ? `${name}: now “${value}”` : name;
}
