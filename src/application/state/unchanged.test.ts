/*
 * Compares by identity what `keepUnchanged` gives back for equal, partly changed and merely
 * similar values.
 */
import { expect, test } from "vitest";
import { keepUnchanged } from "./unchanged";

test("what came again unchanged stays the same object, at every level", () => {
  const known = { a: { id: "a", members: [{ id: "x" }, { id: "y" }] }, b: { id: "b", members: [] } };
  expect(keepUnchanged(known, structuredClone(known))).toBe(known);

  const next = structuredClone(known);
  next.a.members.push({ id: "z" });
  const kept = keepUnchanged(known, next);
  expect(kept).toEqual(next);
  expect(kept.b).toBe(known.b);
  expect(kept.a.members[0]).toBe(known.a.members[0]);
});

test.each([
  [{ a: undefined }, {}],
  [{}, { a: undefined }],
  [{ 0: 1 }, [1]],
  [[1, 2], [1]],
  [null, {}],
])("%j isn't taken for %j", (known, next) => {
  // `toEqual` would take `{ a: undefined }` for `{}`; the strict comparison shows that the
  // presence of a key counts.
  expect(keepUnchanged(known, next)).toStrictEqual(next);
});
