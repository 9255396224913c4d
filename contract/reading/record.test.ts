/*
 * Reads small values through the schema helpers and compares the outcomes with `toStrictEqual`,
 * which tells an absent member from one that is undefined. Every reading goes through `read`,
 * which turns a failure into one marker, so that a table can list failures beside results.
 */
import * as v from "valibot";
import { expect, it } from "vitest";
import {
  anyObject,
  enumOrUnknown,
  lenient,
  lenientAbsent,
  lenientOrNull,
  openRecord,
  orNull,
  record,
} from "./record";

/**
 * A symbol equals nothing but itself, so a failure can't pass for something that was read.
 */
const FAILS = Symbol("fails");

function read(schema: v.GenericSchema, value: unknown) {
  const result = v.safeParse(schema, value, { abortEarly: true });
  return result.success ? result.output : FAILS;
}

/**
 * Alone it reads absent and null as "unknown". Inside `orNull` the wrapper answers for both first,
 * and gives null.
 */
const set = enumOrUnknown(["a", "b"]);

it.each([
  // reading, schema, then what an absent, a null, an invalid and a valid member become
  ["required", v.string(), FAILS, FAILS, FAILS, { m: "a" }],
  ["required or null", v.nullable(v.string()), FAILS, { m: null }, FAILS, { m: "a" }],
  ["or null", orNull(v.string()), { m: null }, { m: null }, FAILS, { m: "a" }],
  ["default", v.optional(v.string(), "D"), { m: "D" }, FAILS, FAILS, { m: "a" }],
  ["optional", v.optional(v.string()), {}, FAILS, FAILS, { m: "a" }],
  ["optional or null", v.nullish(v.string()), {}, { m: null }, FAILS, { m: "a" }],
  ["lenient", lenient(v.string(), "F"), { m: "F" }, { m: "F" }, { m: "F" }, { m: "a" }],
  ["lenient null", lenient(v.string(), null), { m: null }, { m: null }, { m: null }, { m: "a" }],
  ["lenient absent", lenientAbsent(v.string()), {}, {}, {}, { m: "a" }],
  ["lenient or null", lenientOrNull(v.string()), {}, { m: null }, {}, { m: "a" }],
  ["open set", set, { m: "unknown" }, { m: "unknown" }, { m: "unknown" }, { m: "a" }],
  ["open set or null", orNull(set), { m: null }, { m: null }, { m: "unknown" }, { m: "a" }],
  ["open set with default", v.optional(set, "b"), { m: "b" }, { m: "unknown" }, { m: "unknown" }, { m: "a" }],
])("reads a member as %s", (_name, member, absent, ofNull, invalid, valid) => {
  const schema = record({ m: member });
  expect(read(schema, {})).toStrictEqual(absent);
  expect(read(schema, { m: null })).toStrictEqual(ofNull);
  // 5 is invalid in each row, since all of these schemas read strings.
  expect(read(schema, { m: 5 })).toStrictEqual(invalid);
  expect(read(schema, { m: "a" })).toStrictEqual(valid);
});

it("goes on after a lenient member that was invalid", () => {
  const schema = record({
    first: lenient(v.number(), 0),
    second: v.string(),
    third: lenientAbsent(v.string()),
  });
  // A fallback hands back its value without issues, so the loop over the members goes on. `third`
  // reads as undefined and gets no key.
  expect(read(schema, { first: "x", second: "y", third: 1 })).toStrictEqual({ first: 0, second: "y" });
});

it("keeps only named members, unless the record is open", () => {
  // `JSON.parse` makes "__proto__" a member of its own, where an object literal would set the
  // prototype.
  const sent = JSON.parse('{"a":1,"b":"dropped","__proto__":{"c":1}}');
  expect(read(record({ a: v.number() }), sent)).toStrictEqual({ a: 1 });
  expect(read(openRecord({ a: v.number(), d: orNull(v.number()) }), { a: 1, b: [2] })).toStrictEqual({
    a: 1,
    b: [2],
    d: null,
  });
});

it.each([[[]], [null], ["text"], [undefined]])("takes %j for no object", (value) => {
  // `a` may be absent, so the failure comes from the value itself and not from a missing member.
  expect(read(record({ a: orNull(v.string()) }), value)).toBe(FAILS);
  expect(read(openRecord({}), value)).toBe(FAILS);
  expect(read(anyObject, value)).toBe(FAILS);
});

it("leaves what it reads unchanged", () => {
  // Writing to a frozen object throws in a module, so a schema that changed its input would be
  // noticed.
  const sent = Object.freeze({ a: null, b: 2 });
  expect(read(record({ a: lenientAbsent(v.string()) }), sent)).toStrictEqual({});
});
