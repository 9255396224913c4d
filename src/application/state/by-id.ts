/**
 * Records that are read by ids. An id may be any text, also "constructor", and every object with a prototype has something
 * under that.
 */
export type ById<Value> = Readonly<Record<string, Value>>;

export function byId<Item extends { id: string }>(items: readonly Item[]): ById<Item> {
  return bare(Object.fromEntries(items.map((item) => [item.id, item])));
}

/** Takes the prototype from a record that nobody else has yet. */
export function bare<Records extends object>(record: Records): Records {
  return Object.setPrototypeOf(record, null);
}
