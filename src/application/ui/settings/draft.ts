/**
 * The rules of a draft. It holds only what the user has changed, so that everything else follows what is saved, also
 * when another device or another person saves it.
 */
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

/** The order of the keys counts; what is missing is the same as null. */
export function jsonEqual(one: unknown, other: unknown): boolean {
  return JSON.stringify(one ?? null) === JSON.stringify(other ?? null);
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

/** The user has seen what is saved now, and stays with their changes. */
export function keepMine<Value>({ changes }: Edits<Value>, saved: Value): Edits<Value> {
  return { changes, from: pick<Value>({ ...saved }, (field) => Object.hasOwn(changes, field)), sent: {} };
}

export function takeTheirs<Value>(edits: Edits<Value>, saved: Value): Edits<Value> {
  const given = overtaken(edits, saved);
  return { ...edits, changes: pick(edits.changes, (field) => !given.includes(field)), sent: {} };
}

/** What was typed while `sent` was on its way is still to be saved. */
export function afterSave<Value>(edits: Edits<Value>, sent: Partial<Value>, saved: Value): Edits<Value> {
  const changes = pick(edits.changes, (field) => !holds(sent, field, edits.changes[field]));
  const known = { ...edits.from, ...pick<Value>({ ...saved }, (field) => Object.hasOwn(sent, field)) };
  return { changes, from: pick<Value>(known, (field) => Object.hasOwn(changes, field)), sent: {} };
}
