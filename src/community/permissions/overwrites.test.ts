/*
 * Checks the pure functions that read and change rules, without rendering anything. One part shows
 * that setting a single capability leaves the rest alone, another does the same for closing and
 * opening a channel, and a table covers when a change counts as letting people in.
 */
import { expect, it } from "vitest";
import {
  channelViewGrantees,
  channelViewOverrideFor,
  everyoneViewOverride,
  isChannelPrivate,
  opensPlace,
  setOverrideState,
} from "./overwrites";
import type { PermissionOverwrite } from "./overwrites-api";

/**
 * Allowances come first, then denials. The kind is worked out from the subject, since the sorting
 * of grantees depends on it.
 */
const rule = (subject: string, allow: string[], deny: string[] = []): PermissionOverwrite => ({
  subject,
  kind: subject === "everyone" ? "everyone" : subject.startsWith("user:") ? "member" : "role",
  label: subject,
  color: null,
  allow,
  deny,
});

// Each case starts with "x" denied. "allow" moves it to the end of the other list, "deny" only
// moves it behind "d", and "inherit" drops it from both.
it.each([
  ["allow", { allow: ["a", "x"], deny: ["d"] }],
  ["deny", { allow: ["a"], deny: ["d", "x"] }],
  ["inherit", { allow: ["a"], deny: ["d"] }],
] as const)("%s leaves the other capabilities as they were", (state, expected) => {
  expect(setOverrideState({ allow: ["a"], deny: ["x", "d"] }, "x", state)).toEqual(expected);
});

it("closes and opens a channel without touching its other rules", () => {
  const overwrites = [
    rule("user:zoe", ["channels.view"]),
    rule("r-night", ["channels.view", "messages.post"]),
    rule("everyone", [], ["channels.view", "messages.post"]),
    rule("r-day", ["messages.post"]),
  ];
  expect(isChannelPrivate(overwrites)).toBe(true);
  // The role comes before the member although the input has them the other way round; r-day is
  // missing because it doesn't allow channels.view.
  expect(channelViewGrantees(overwrites).map(({ subject }) => subject)).toEqual(["r-night", "user:zoe"]);
  // Opening goes back to inherit and not to allow, so both lists lose channels.view and the denied
  // messages.post stays.
  expect(everyoneViewOverride(overwrites, false)).toEqual({
    subject: "everyone",
    allow: [],
    deny: ["messages.post"],
  });
  expect(channelViewOverrideFor(overwrites, "r-night", false)).toMatchObject({ allow: ["messages.post"] });
  // Works for a subject that has no overwrite yet.
  expect(channelViewOverrideFor([], "user:new", true)).toMatchObject({ allow: ["channels.view"], deny: [] });
});

it.each([
  ["everyone", "deny", "inherit", false, true],
  ["everyone", "deny", "allow", false, true],
  ["everyone", "inherit", "allow", false, false],
  // What its category takes from everyone is given back.
  ["everyone", "inherit", "allow", true, true],
  ["everyone", "allow", "inherit", true, false],
  ["everyone", "inherit", "deny", true, false],
  ["r-night", "deny", "inherit", false, true],
  ["r-night", "inherit", "allow", true, false],
] as const)("for %s, from %s to %s, closed %s: opens it %s", (subject, before, after, isClosed, opens) => {
  // Builds the starting state from no rules at all, so each row of the table differs only in
  // channels.view.
  const { allow, deny } = setOverrideState(undefined, "channels.view", before);
  const rules = rule(subject, [...allow], [...deny]);
  const changed = { subject, ...setOverrideState(rules, "channels.view", after) };
  expect(opensPlace([rules], changed, isClosed)).toBe(opens);
});
