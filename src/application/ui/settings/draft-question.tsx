/** Asks what is to hold where both the user and somebody else have changed the same. */
import type { Draft } from "./use-draft";
import "./draft-question.css";

const USUAL_WORDS = {
  overtaken: "This was changed elsewhere meanwhile. What you typed is kept.",
  takeTheirs: "Use what is saved",
};

export type QuestionWords = typeof USUAL_WORDS;

interface DraftQuestionProps<Value> {
  draft: Pick<Draft<Value>, "theirs" | "takeTheirs" | "keepMine">;
  /** What the fields are called. */
  names: Readonly<Record<keyof Value, string>>;
  words?: Partial<QuestionWords>;
}

export function DraftQuestion<Value extends object>({ draft, names, words }: DraftQuestionProps<Value>) {
  const { overtaken, takeTheirs } = { ...USUAL_WORDS, ...words };
  const fields = Object.keys(draft.theirs) as (keyof Value)[];
  if (fields.length === 0) return null;
  return (
    <div className="banner warning draft-question" role="alert">
      <p>{overtaken}</p>
      <ul>
        {fields.map((field) => (
          <li key={String(field)} dir="auto">
            {describeChange(names[field], draft.theirs[field])}
          </li>
        ))}
      </ul>
      <button type="button" className="button secondary small" onClick={draft.takeTheirs}>
        {takeTheirs}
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
