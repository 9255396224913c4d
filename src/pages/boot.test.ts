/*
 * Runs the text of `public/boot.js` in the test's document and checks which data attributes it
 * sets for a stored look and mark. Each case fills the storage, starts the script and compares the
 * whole set, so an attribute too many fails as well.
 */
import { readFileSync } from "node:fs";
import { expect, test, vi } from "vitest";

const script = readFileSync("public/boot.js", "utf8");
/**
 * The longest palette name that is taken over; the case with one more letter, 33, expects none.
 */
const LONGEST = "p".repeat(32);

/** The attributes of the document after a start. */
function boot() {
  const { dataset } = document.documentElement;
  // The document outlives a case, so what an earlier start has set must go first.
  for (const name of Object.keys(dataset)) delete dataset[name];
  // biome-ignore lint/security/noGlobalEval: the page runs the very same text as a plain script
  globalThis.eval(script);
  // A copy, because `dataset` changes with the document.
  return { ...dataset };
}

function store(look: unknown, returning?: string) {
  localStorage.clear();
  // A string is stored as it stands, which lets the case "light" put text there that isn't JSON;
  // null is stored as JSON.
  if (look !== undefined)
    localStorage.setItem("vantro.look", typeof look === "string" ? look : JSON.stringify(look));
  if (returning) localStorage.setItem("vantro.returning", returning);
}

test.each([
  [undefined, "1", { boot: "app" }],
  [{ theme: "light", palette: LONGEST }, "1", { theme: "light", palette: LONGEST, boot: "app" }],
  [{ theme: "black", palette: "plum" }, undefined, { palette: "plum" }],
  [{ theme: "system", palette: `${LONGEST}p` }, "true", {}],
  [{ theme: "dark", palette: "Plum" }, "0", { theme: "dark" }],
  ["light", "1", {}],
  [null, "1", { boot: "app" }],
])("from the look %j and the mark %s", (look, returning, expected) => {
  store(look, returning);
  expect(boot()).toEqual(expected);
});

test("without storage the page starts in its usual look", () => {
  vi.stubGlobal("localStorage", undefined);
  expect(boot()).toEqual({});
  vi.unstubAllGlobals();
});
