/**
 * The rules of a draft. It holds only what the user has changed, so that everything else follows what is saved, also
 * when another device or another person saves it.
 */
import { jsonEqual } from "./json-equal";
import { merge } from "./merge";

export interface Edits<Value> {
  changes: Partial<Value>;
  /** What the changed fields were saved as when the user last looked at them. */
  from: Partial<Value>;
  /** What a save has sent without an answer. It may have arrived all the same. */
  sent: Partial<Value>;
}

export const NO_EDITS = { changes: {}, from: {}, sent: {} };

type Field<Value> = keyof Value & string;

function fieldsOf<Value>(part: Partial<Value>): Field<Value>[] {
  return Object.keys(part) as Field<Value>[];
}

function pick<Value>(part: Partial<Value>, isWanted: (field: Field<Value>) => boolean): Partial<Value> {
  const wanted = fieldsOf(part).filter(isWanted);
  return Object.fromEntries(wanted.map((field) => [field, part[field]])) as Partial<Value>;
}

function holds<Value>(part: Partial<Value>, field: Field<Value>, value: unknown): boolean {
  return Object.hasOwn(part, field) && jsonEqual(part[field], value);
}

/** What is typed back to what is saved is no change any more, unless something else may be saved by now. */
export function edit<Value>(
  { changes, from, sent }: Edits<Value>,
  saved: Value,
  patch: Partial<Value>,
): Edits<Value> {
  const next = { ...changes, ...patch };
  const isChange = (field: Field<Value>) =>
    Object.hasOwn(next, field) && (Object.hasOwn(sent, field) || !holds(next, field, saved[field]));
  return { changes: pick(next, isChange), from: pick<Value>({ ...saved, ...from }, isChange), sent };
}

export function isDirty<Value>({ changes }: Edits<Value>, saved: Value): boolean {
  return fieldsOf(changes).some((field) => !holds(changes, field, saved[field]));
}

/** The fields that have been saved as something else than the user knew, sent or wants. */
export function overtaken<Value>({ changes, from, sent }: Edits<Value>, saved: Value): Field<Value>[] {
  return fieldsOf(changes).filter(
    (field) => ![changes, from, sent].some((part) => holds(part, field, saved[field])),
  );
}

/**
 * Lays the changes over what is saved by now. Where both have changed the same, nothing happens before the user has decided
 * whose holds: of a list, only such rows are decided so.
 */
export function takeIn<Value>(edits: Edits<Value>, saved: Value, decision?: "mine" | "theirs"): Edits<Value> {
  const { changes, from, sent } = edits;
  const news = fieldsOf(changes).filter((field) => !holds(from, field, saved[field]));
  const merged = news.flatMap((field) => {
    const before = holds(sent, field, saved[field]) ? saved[field] : from[field];
    const { value, meets } = merge(before, changes[field], saved[field], decision ?? "mine");
    return meets && !decision ? [] : [[field, value] as const];
  });
  if (merged.length === 0) return edits;
  const seen = pick<Value>({ ...saved }, (field) => merged.some(([known]) => known === field));
  return { changes: { ...changes, ...Object.fromEntries(merged) }, from: { ...from, ...seen }, sent };
}

/** The user has seen what is saved now, and stays with their changes. */
export function keepMine<Value>(edits: Edits<Value>, saved: Value): Edits<Value> {
  const { changes } = takeIn(edits, saved, "mine");
  return { changes, from: pick<Value>({ ...saved }, (field) => Object.hasOwn(changes, field)), sent: {} };
}

export function takeTheirs<Value>(edits: Edits<Value>, saved: Value): Edits<Value> {
  const { changes, from } = takeIn(edits, saved, "theirs");
  const isChange = (field: Field<Value>) => !holds(changes, field, saved[field]);
  return { changes: pick(changes, isChange), from: pick(from, isChange), sent: {} };
}

/** What was typed while `sent` was on its way is still to be saved. */
export function afterSave<Value>(edits: Edits<Value>, sent: Partial<Value>, saved: Value): Edits<Value> {
  const changes = pick(edits.changes, (field) => !holds(sent, field, edits.changes[field]));
  const known = { ...edits.from, ...pick<Value>({ ...saved }, (field) => Object.hasOwn(sent, field)) };
  return { changes, from: pick<Value>(known, (field) => Object.hasOwn(changes, field)), sent: {} };
}
