/**
 * How every record from the service is read. A member that a record doesn't name is dropped, and one bad item
 * spoils its whole list. Each member has one of eight readings:
 *
 * | reading          | absent       | null  | invalid | written as              |
 * |------------------|--------------|-------|---------|-------------------------|
 * | required         | fails        | fails | fails   | the schema itself       |
 * | required or null | fails        | null  | fails   | `v.nullable(schema)`    |
 * | or null          | null         | null  | fails   | `orNull(schema)`        |
 * | default D        | D            | fails | fails   | `v.optional(schema, D)` |
 * | optional         | stays absent | fails | fails   | `v.optional(schema)`    |
 * | optional or null | stays absent | null  | fails   | `v.nullish(schema)`     |
 * | null is absent   | stays absent | same  | fails   | `nullAsAbsent(schema)`  |
 * | lenient F        | F            | F     | F       | `lenient(schema, F)`    |
 */
import * as v from "valibot";
import { cutText } from "../text/cutting";

export function isJsonObject(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/**
 * An object with these members. Unlike Valibot's own it refuses arrays, leaves out members that read as
 * undefined and stops at the first problem, which also makes it faster on long lists.
 */
export function record<const Entries extends v.ObjectEntries>(entries: Entries) {
  return readMembers(v.object(entries), () => ({}));
}

/** Like `record`, but members without a schema stay as they were sent. */
export function openRecord<const Entries extends v.ObjectEntries>(entries: Entries) {
  return readMembers(v.looseObject(entries), (input) =>
    Object.fromEntries(Object.entries(input).filter(([name]) => !Object.hasOwn(entries, name))),
  );
}

function readMembers<Schema extends v.GenericSchema & { entries: v.ObjectEntries }>(
  schema: Schema,
  startFrom: (input: Record<string, unknown>) => Record<string, unknown>,
): Schema {
  const members = Object.entries(schema.entries);
  const refuse = schema["~run"];
  return Object.assign(schema, {
    "~run"(dataset: v.UnknownDataset, config: v.Config<v.BaseIssue<unknown>>) {
      const input = dataset.value;
      if (!isJsonObject(input)) return refuse.call(schema, { value: null }, config);
      const output = startFrom(input);
      // One dataset serves all members: on long lists, making them costs more than the reading itself.
      const member: v.UnknownDataset = { typed: false, value: undefined, issues: undefined };
      for (const [name, reading] of members) {
        member.typed = false;
        member.value = input[name];
        member.issues = undefined;
        const read = reading["~run"](member, config);
        if (read.issues) return read;
        if (read.value !== undefined) output[name] = read.value;
      }
      return { typed: true, value: output };
    },
  });
}

/** A JSON object of any members, kept as it was sent. */
export const anyObject = v.custom<Record<string, unknown>>(isJsonObject);

export const integer = v.pipe(v.number(), v.integer());

export function text(longest: number) {
  return v.pipe(v.string(), v.maxLength(longest));
}

const cutTo = (longest: number) =>
  v.pipe(
    v.string(),
    v.transform((words) => cutText(words, longest)),
  );

/** What others wrote, and every window lays out that meets it. Longer than any service takes it, it is cut. */
export const shownName = cutTo(200);
export const shownWords = cutTo(4000);

export function list<Item extends v.GenericSchema>(item: Item, longest: number) {
  return v.pipe(v.array(item), v.maxLength(longest));
}

const colourPattern = /^#[0-9a-f]{6}$/i;

/** "#" and six hexadecimal digits, in the case they were sent. */
export const colour = v.pipe(v.string(), v.regex(colourPattern));
export const lowerCaseColour = v.pipe(colour, v.toLowerCase());

export function orNull<Schema extends v.GenericSchema>(schema: Schema) {
  return v.nullish(schema, null);
}

/** Optional, where null means the same as leaving the member out. */
export function nullAsAbsent<Schema extends v.GenericSchema>(schema: Schema) {
  return v.pipe(
    v.nullish(schema),
    v.transform((value) => value ?? undefined),
  );
}

/** The fallback may be null, or a function that makes it at the time of reading. */
export function lenient<Output>(
  schema: v.GenericSchema<unknown, Output>,
  fallback: Output | (() => Output),
): v.GenericSchema<unknown, Output> {
  const absentOrNull: v.GenericSchema<unknown, unknown> = v.nullish(schema, fallback);
  return v.fallback(absentOrNull as v.GenericSchema<unknown, Output>, fallback);
}

/** Optional or null, and null in place of an invalid value. */
export function nullIfInvalid<Schema extends v.GenericSchema>(schema: Schema) {
  return v.optional(v.fallback(v.nullable(schema), null));
}

/** Lenient, where the member is left out instead of replaced. */
export function lenientAbsent<Schema extends v.GenericSchema>(schema: Schema) {
  return v.fallback(v.optional(schema), undefined);
}

/** Optional or null, but an invalid value leaves the member out. */
export function lenientOrNull<Schema extends v.GenericSchema>(schema: Schema) {
  return v.fallback(v.nullish(schema), undefined);
}

/** A set that the service may extend: every value outside it reads as "unknown". */
export function enumOrUnknown<const Value extends string>(values: readonly Value[]) {
  return v.fallback(v.picklist([...values, "unknown"]), "unknown");
}
