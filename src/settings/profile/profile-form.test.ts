/*
 * Checks the form rules without rendering anything: which problem is reported first for a given
 * input, which phone numbers and links pass, and which fields end up in the request. The cases
 * start from one saved user and change only what they are about.
 */
import { expect, it } from "vitest";
import type { OwnUser } from "../../people/own-user";
import { changesOf, checkPhone, formOf, type ProfileForm, problemOf } from "./profile-form";

/**
 * Has just a few fields; `formOf` turns the texts that are missing into empty ones.
 */
const ADA = { displayName: "Ada", username: "ada", links: [], profileRevision: "1" } as unknown as OwnUser;

const typed = (patch: Partial<ProfileForm>): ProfileForm => ({ ...formOf(ADA), ...patch });

it.each<[Partial<ProfileForm>, string | null]>([
  [{}, null],
  [{ displayName: " " }, "Your display name can't be empty."],
  [{ displayName: "\u200B" }, "Choose a name that people can see."],
  [
    { lastName: "Love\u202Elace" },
    "There is an invisible mark in that name that turns the text around. Type the name anew.",
  ],
  [{ username: "@Ada" }, null],
  [{ username: "support" }, "That username is reserved. Choose another one."],
  [{ birthday: " --02-29 " }, null],
  [{ birthday: "20.02.1990" }, "Use YYYY-MM-DD, or --MM-DD without the year."],
  [{ birthday: "1990-02-30" }, "That isn't a real date."],
  [{ birthday: "2990-01-01" }, "That can't be the year of your birth. You can also leave the year out."],
])("of %j it says %j", (patch, problem) => expect(problemOf(typed(patch), ADA)).toBe(problem));

// A blank number is fine, as the phone is optional. The last one fails because no country code
// starts with 0.
it.each([
  [" ", true],
  ["+49 (30) 123-4567", true],
  ["030 1234567", false],
  ["+0301234567", false],
])("takes the phone number %j: %j", (text, isFine) => expect(checkPhone(text) === null).toBe(isFine));

it("asks for whole links", () => {
  const link = (label: string, url: string) => problemOf(typed({ links: [{ label, url }] }), ADA);
  expect(link("Garden", " https://garden.example ")).toBeNull();
  // In turn: a blank name, http instead of https, and an address without a dot.
  for (const [label, url] of [
    [" ", "https://garden.example"],
    ["Garden", "http://garden.example"],
    ["Garden", "https://"],
  ] as const) {
    expect(link(label, url)).toMatch(/^Each link needs/);
  }
});

it("sends names only when they change, and no field that the service doesn't have", () => {
  // These are sent even when empty, as null.
  const always = {
    baseProfileRevision: "1",
    statusText: null,
    firstName: null,
    lastName: null,
    birthday: null,
    phone: null,
  };
  expect(changesOf(typed({}), ADA, { hasPronouns: false, hasLinks: false })).toEqual(always);
  // " Ada " is the saved name once trimmed, so no `displayName` is expected below.
  const draft = typed({ displayName: " Ada ", username: "countess", pronouns: " she ", aboutMe: " " });
  expect(changesOf(draft, ADA, { hasPronouns: true, hasLinks: true })).toEqual({
    ...always,
    username: "countess",
    pronouns: "she",
    aboutMe: null,
    links: [],
  });
});
