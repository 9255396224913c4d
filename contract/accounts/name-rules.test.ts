/*
 * Runs the rules for names, role names, usernames and birthdays over accepted and refused samples,
 * mostly checking whether there is a problem, not its wording.
 */
import { expect, test } from "vitest";
import { birthdayProblem, nameProblem, roleNameProblem, usernameProblem } from "./name-rules";

// Joiners are fine within visible text, as in Persian words or family emoji, but don't make a name
// by themselves.
test.each([
  ["Anna", true],
  ["नेहा 🌱", true],
  ["👩‍👩‍👧", true],
  ["!?", true],
  ["نرگس\u200Cبانو", true],
  ["\u200B\u200D", false],
  ["\u3164", false],
  ["\u2800 \u2800", false],
  ["Anna\u202E", false],
  ["\u200FAnna", false],
])("%j is a name: %s", (name, isGood) => expect(nameProblem(name) === null).toBe(isGood));

test.each(["everyone", "@Here", "Évéryone", "here\u200B", "ＥＶＥＲＹＯＮＥ"])(
  "no role is called %j",
  (name) => {
    expect(roleNameProblem(name)).toContain("means something else");
  },
);

test.each([
  ["anna", true],
  ["here.i.am", true],
  ["..", false],
  ["a", false],
  ["everyone", false],
  ["ad_min", false],
  [".vantro.", false],
])("%s is a username: %s", (username, isGood) => expect(usernameProblem(username) === null).toBe(isGood));

// The limit is noon on 11 May plus 14 hours, which is 02:00 UTC on the 12th, so the 13th is still
// ahead.
test.each([
  ["1990-02-28", true],
  ["--02-29", true],
  ["2024-05-11", true],
  ["2024-05-13", false],
  ["9999-01-01", false],
  ["0001-01-01", false],
  ["1990-02-30", false],
])("%s is a birthday: %s", (text, isGood) => {
  expect(birthdayProblem(text, Date.parse("2024-05-11T12:00Z")) === null).toBe(isGood);
});
