/*
 * Covers the preference file, from damaged content through a change to a failed write, and the
 * choice of performance profile.
 */
import { mkdirSync, readFileSync, statSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { DEFAULT_PREFERENCES } from "../shared/policy";
import { temporaryFolder } from "../testing/files";
import { PreferenceStore, performanceProfile } from "./preferences";

const GIB = 1024 ** 3;

// In the fourth row the refused `cacheMB` also costs the valid `closeToTray`, which the fifth row
// keeps.
test.each([
  ["", {}],
  ["{", {}],
  ["[]", {}],
  ['{"cacheMB":1024,"closeToTray":false}', {}],
  ['{"closeToTray":false}', { closeToTray: false }],
])("a file with %j", (text, changes) => {
  const store = new PreferenceStore(join(temporaryFolder({ "p.json": text }), "p.json"));
  expect(store.value).toEqual({ ...DEFAULT_PREFERENCES, ...changes });
});

test("a change is written whole, for the owner only, and read at the next start", () => {
  // The folder `new` doesn't exist yet, so the write has to create it.
  const path = join(temporaryFolder(), "new", "p.json");
  new PreferenceStore(path).patch({ channel: "beta" });
  expect(readFileSync(path, "utf8")).toBe(JSON.stringify({ ...DEFAULT_PREFERENCES, channel: "beta" }));
  expect(statSync(path).mode & 0o777).toBe(0o600);
  expect(new PreferenceStore(path).value.channel).toBe("beta");
});

test("a change that can't be stored is not in force either", () => {
  const path = join(temporaryFolder(), "p.json");
  const store = new PreferenceStore(path);
  expect(() => store.patch({ closeToTray: false, cacheMB: 3 })).toThrow("Invalid preference value");
  // A folder at the path makes the write fail; `patch` takes the value over only after writing, so
  // memory keeps the defaults.
  mkdirSync(path);
  expect(() => store.patch({ closeToTray: false })).toThrow();
  expect(store.value).toEqual(DEFAULT_PREFERENCES);
});

// On "auto", less than 9 GiB or at most two processors means economy: 8 GiB falls short, 9 with
// four processors passes, and 16 with two fails. An explicit choice ignores the machine.
test.each([
  ["auto", 8, 8, "economy"],
  ["auto", 9, 4, "balanced"],
  ["auto", 16, 2, "economy"],
  ["balanced", 4, 2, "balanced"],
  ["economy", 64, 32, "economy"],
] as const)("%s with %d GiB and %d processors: %s", (performance, memory, cpus, mode) => {
  const profile = performanceProfile(memory * GIB, cpus, { ...DEFAULT_PREFERENCES, performance });
  expect(profile).toMatchObject({ mode, ramGB: memory, reducedEffects: mode === "economy" });
});
