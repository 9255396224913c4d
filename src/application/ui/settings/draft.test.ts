/*
 * Tries the rules of a draft as plain functions, with no form around them. Edits go in together
 * with what is saved by now, and new edits come out, so each case can play a save from elsewhere
 * by passing another saved value. The cases cover noticing a clash, settling it, going on after a
 * save, and merging lists.
 */
import { expect, it } from "vitest";
import {
  afterSave,
  type Edits,
  edit,
  isDirty,
  keepMine,
  NO_EDITS,
  overtaken,
  takeIn,
  takeTheirs,
} from "./draft";

interface Bio {
  name: string;
  about: string | null;
  links: string[];
}

const SAVED: Bio = { name: "Ada", about: null, links: [] };
/**
 * Holds about as "Pots", known to have been null before, and nothing sent.
 */
const typed = edit<Bio>(NO_EDITS, SAVED, { about: "Pots" });

// The last column names the fields that the user must be asked about. A saved value raises no
// question if it equals what the user wants, last knew or has sent.
it.each<[string, Edits<Bio>, Partial<Bio>, string[]]>([
  ["the same field, otherwise", typed, { about: "Pans" }, ["about"]],
  [
    "the same field, emptied where it had a text",
    edit<Bio>(NO_EDITS, SAVED, { name: "Mo" }),
    { name: "" },
    ["name"],
  ],
  ["the same field, alike", typed, { about: "Pots" }, []],
  ["another field", typed, { name: "Mo", links: ["garden"] }, []],
  [
    "the same field, by a save without an answer",
    { ...edit(typed, SAVED, { about: "Pots!" }), sent: typed.changes },
    { about: "Pots" },
    [],
  ],
  ["nothing that the user still changes", edit(typed, SAVED, { about: null }), { about: "Pans" }, []],
])("minds what was saved elsewhere: %s", (_what, edits, elsewhere, fields) => {
  expect(overtaken(edits, { ...SAVED, ...elsewhere })).toEqual(fields);
});

it("lets the user stay with their changes, or give up those that were overtaken", () => {
  const edits = edit(typed, SAVED, { name: "Mo" });
  const theirs = { ...SAVED, about: "Pans" };
  const mine = keepMine(edits, theirs);
  expect([overtaken(mine, theirs), mine.changes]).toEqual([[], { about: "Pots", name: "Mo" }]);
  // Staying with "Pots" made "Pans" the known value, so that is settled, but a further change to
  // "Pens" asks again.
  expect(overtaken(mine, { ...theirs, about: "Pens" })).toEqual(["about"]);
  expect(takeTheirs(edits, theirs).changes).toEqual({ name: "Mo" });
});

it("goes on with what was typed during a save", () => {
  const later = edit(typed, SAVED, { about: "Pots and pans", name: "Mo" });
  const stored = { ...SAVED, about: "Pots" };
  // The save carried "Pots" alone. The longer text and the name differ from it and remain, now
  // measured against "Pots" and "Ada".
  const rest = afterSave(later, typed.changes, stored);
  expect([rest.changes, overtaken(rest, stored)]).toEqual([{ about: "Pots and pans", name: "Mo" }, []]);
  expect(overtaken(rest, { ...stored, name: "Eve" })).toEqual(["name"]);
  expect(isDirty(afterSave(typed, typed.changes, stored), stored)).toBe(false);

  // Null equals what was saved before, yet it must stay a change: the save under way puts "Pots"
  // there, and null has to be saved after it.
  const takenBack = edit({ ...typed, sent: typed.changes }, SAVED, { about: null });
  expect(isDirty(afterSave(takenBack, typed.changes, stored), stored)).toBe(true);
});

it("takes in the rows of others, and leaves only those open that both have changed", () => {
  const saved = { ...SAVED, links: ["garden", "shop"] };
  const edits = edit<Bio>(NO_EDITS, saved, { links: ["garden", "shop!", "maps"] });
  const theirs = { ...saved, links: ["garden", "shop", "news"] };
  const both = takeIn(edits, theirs);
  expect([both.changes.links, overtaken(both, theirs)]).toEqual([["garden", "shop!", "news", "maps"], []]);
  // The very same object comes back when there is no news, so taking in twice neither doubles rows
  // nor makes new edits.
  expect(takeIn(both, theirs)).toBe(both);

  const rewritten = { ...saved, links: ["garden", "store", "news"] };
  // Both have rewritten "shop", so without a decision the edits stay as they are, "news" included
  // in what waits.
  expect([takeIn(edits, rewritten), overtaken(edits, rewritten)]).toEqual([edits, ["links"]]);
  expect(keepMine(edits, rewritten).changes.links).toEqual(["garden", "shop!", "news", "maps"]);
  // The decision settles the contested row alone; "maps" was added by the user and stays either
  // way.
  expect(takeTheirs(edits, rewritten).changes.links).toEqual(["garden", "store", "news", "maps"]);
});

it("doesn't double a row whose save has arrived without an answer, and that was rewritten since", () => {
  const first = edit<Bio>(NO_EDITS, SAVED, { links: ["maps"] });
  const sent = { ...first, sent: first.changes };
  const arrived = { ...SAVED, links: ["maps"] };
  // The saved list equals what was sent, so it becomes the base of the merge. Against the older
  // empty list, "maps" would look like somebody else's new row beside "maps!".
  const later = takeIn(edit(sent, SAVED, { links: ["maps!"] }), arrived);
  expect(takeIn(later, { ...SAVED, links: ["maps", "news"] }).changes.links).toEqual(["maps!", "news"]);
});
