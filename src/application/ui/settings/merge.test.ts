/*
 * Tries the three-way merge behind drafts: what was saved before, what the user has now and what
 * somebody else has saved meanwhile. The first table holds changes that go together, the second
 * those that collide. Each result carries the merged value and whether the two sides met, which a
 * draft needs in order to know if it must ask.
 */
import { expect, it } from "vitest";
import { merge } from "./merge";

/**
 * These rows have no id, and a case below renames one and still expects it to be known as the same
 * row.
 */
const hi = { name: "hi", response: "Hello" };
const rules = { name: "rules", response: "Be kind" };
const shop = { name: "shop", response: "Open at 9" };
/**
 * These carry an id, though a row that the user has just added may lack it until it is saved.
 */
const plan = { id: "1", title: "Plan", channelId: "c1" };
const tidy = { id: "2", title: "Tidy", channelId: "c2" };

// New rows from the other side come before the user's own: [hi, shop, rules]. A row that one side
// removed stays away if the other left it alone. Within one row, members merge separately, so a
// new name from one and a new response from the other both hold, and the same goes for lists
// inside rows.
it.each<[string, { before: unknown; mine: unknown; theirs: unknown; both: unknown }]>([
  ["what each has added", { before: [hi], mine: [hi, rules], theirs: [hi, shop], both: [hi, shop, rules] }],
  ["the same, added by both", { before: [hi], mine: [hi, rules], theirs: [hi, rules], both: [hi, rules] }],
  ["the first row of each", { before: null, mine: ["a"], theirs: ["b"], both: ["b", "a"] }],
  [
    "a row that was changed beside one that is gone",
    {
      before: [hi, rules],
      mine: [hi, { ...rules, response: "Be brief" }],
      theirs: [rules],
      both: [{ ...rules, response: "Be brief" }],
    },
  ],
  [
    "different members of one row",
    {
      before: [hi, rules],
      mine: [hi, { ...rules, name: "law" }],
      theirs: [hi, { ...rules, response: "Be brief" }, shop],
      both: [hi, { name: "law", response: "Be brief" }, shop],
    },
  ],
  [
    "rows in a new order, and one more",
    {
      before: [plan, tidy],
      mine: [tidy, plan],
      theirs: [plan, tidy, { id: "3", title: "Rest", channelId: "c3" }],
      both: [tidy, { id: "3", title: "Rest", channelId: "c3" }, plan],
    },
  ],
  [
    "a row that the service has given an id since",
    {
      before: [],
      mine: [
        { title: "Plan", channelId: "c1" },
        { title: "Tidy", channelId: null },
      ],
      theirs: [plan],
      both: [plan, { title: "Tidy", channelId: null }],
    },
  ],
  [
    "lists in rows",
    {
      before: [{ title: "Garden?", options: [{ title: "Yes", roleIds: ["r1"] }] }],
      mine: [{ title: "Garden?", options: [{ title: "Yes", roleIds: ["r1", "r2"] }] }],
      theirs: [
        {
          title: "Garden?",
          options: [
            { title: "Yes", roleIds: ["r1", "r3"] },
            { title: "No", roleIds: [] },
          ],
        },
      ],
      both: [
        {
          title: "Garden?",
          options: [
            { title: "Yes", roleIds: ["r1", "r3", "r2"] },
            { title: "No", roleIds: [] },
          ],
        },
      ],
    },
  ],
])("brings together %s", (_what, { before, mine, theirs, both }) => {
  // "mine" must not matter here: the other side's additions and changes come through all the same,
  // and nothing is reported as met.
  expect(merge(before, mine, theirs, "mine")).toEqual({ value: both, meets: false });
});

// kept is the value if the user's side wins, taken if the other's does. The decision reaches no
// further than the clash: shop and rules, added by one side each, are in both results. Removing a
// row meets a change to it, so "theirs" brings hi back with "Hola". An object that is one choice
// goes over whole, never as a color with a rev.
it.each<[string, { before: unknown; mine: unknown; theirs: unknown; kept: unknown; taken: unknown }]>([
  ["a text", { before: "a", mine: "b", theirs: "c", kept: "b", taken: "c" }],
  [
    "an answer, and keeps whatever else the other has added",
    {
      before: [hi],
      mine: [{ ...hi, response: "Hey" }, rules],
      theirs: [{ ...hi, response: "Hola" }, shop],
      kept: [{ ...hi, response: "Hey" }, shop, rules],
      taken: [{ ...hi, response: "Hola" }, shop, rules],
    },
  ],
  [
    "a row that one has removed",
    {
      before: [hi, rules],
      mine: [rules],
      theirs: [{ ...hi, response: "Hola" }, rules],
      kept: [rules],
      taken: [{ ...hi, response: "Hola" }, rules],
    },
  ],
  [
    "an emoji that both have given a role",
    {
      before: [],
      mine: [{ emoji: "✅", roleId: "r1" }],
      theirs: [{ emoji: "✅", roleId: "r2" }],
      kept: [{ emoji: "✅", roleId: "r1" }],
      taken: [{ emoji: "✅", roleId: "r2" }],
    },
  ],
  [
    "the order",
    {
      before: ["a", "b", "c"],
      mine: ["b", "a", "c"],
      theirs: ["a", "c", "b"],
      kept: ["b", "a", "c"],
      taken: ["a", "c", "b"],
    },
  ],
  [
    "what stands in an object that is one choice",
    {
      before: { kind: "none" },
      mine: { kind: "color", color: "red" },
      theirs: { kind: "picture", rev: 1 },
      kept: { kind: "color", color: "red" },
      taken: { kind: "picture", rev: 1 },
    },
  ],
])("finds where both have changed %s", (_what, { before, mine, theirs, kept, taken }) => {
  // Deciding doesn't clear meets: takeIn merges with "mine" when nobody has decided yet, and
  // leaves the field open because of this flag.
  expect(merge(before, mine, theirs, "mine")).toEqual({ value: kept, meets: true });
  expect(merge(before, mine, theirs, "theirs")).toEqual({ value: taken, meets: true });
});
