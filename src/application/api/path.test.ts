/*
 * Checks that values are escaped into a single segment, that those which would change the path are
 * refused, and that null and undefined leave a query while false stays.
 */
import { expect, test } from "vitest";
import { path, withQuery } from "./path";

test("a value stays one segment, whatever it holds", () => {
  expect(path`/v1/calls/${"../users?me=#1"}/join`).toBe("/v1/calls/..%2Fusers%3Fme%3D%231/join");
  for (const value of ["", ".", ".."])
    expect(() => path`/v1/calls/${value}`).toThrow("can't be part of a path");
  // Behind the question mark a dot can't climb the path, so it passes.
  expect(path`/v1/users/search?q=${"."}`).toBe("/v1/users/search?q=.");
});

test("a query leaves out what has no value", () => {
  expect(withQuery("/v1/x", { limit: 60, before: null, kind: "a&b", all: false })).toBe(
    "/v1/x?limit=60&kind=a%26b&all=false",
  );
  expect(withQuery("/v1/x", { before: undefined })).toBe("/v1/x");
});
