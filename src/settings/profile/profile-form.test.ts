import { expect, it } from "vitest";
import type { OwnUser } from "../../people/own-user";
import { changesOf, checkBirthday, checkPhone, formOf, type ProfileForm, problemOf } from "./profile-form";

const ADA = { displayName: "Ada", username: "ada", links: [], profileRevision: "1" } as unknown as OwnUser;

const typed = (patch: Partial<ProfileForm>): ProfileForm => ({ ...formOf(ADA), ...patch });

it.each([
  ["", null],
  ["1990-12-31", null],
  [" --02-30 ", null],
  ["--13-01", "That isn't a real date."],
  ["1990-01-32", "That isn't a real date."],
  ["90-01-01", "Use YYYY-MM-DD, or --MM-DD without the year."],
  ["199001-02", "Use YYYY-MM-DD, or --MM-DD without the year."],
])("reads the birthday %j", (text, problem) => expect(checkBirthday(text)).toBe(problem));

it.each([
  [" ", true],
  ["+49 (30) 123-4567", true],
  ["030 1234567", false],
  ["+0301234567", false],
])("takes the phone number %j: %j", (text, isFine) => expect(checkPhone(text) === null).toBe(isFine));

it("asks for whole links", () => {
  const link = (label: string, url: string) => problemOf(typed({ links: [{ label, url }] }));
  expect(link("Garden", " https://garden.example ")).toBeNull();
  for (const [label, url] of [
    [" ", "https://garden.example"],
    ["Garden", "http://garden.example"],
    ["Garden", "https://"],
  ] as const) {
    expect(link(label, url)).toMatch(/^Each link needs/);
  }
});

it("sends names only when they change, and no field that the service doesn't have", () => {
  const always = {
    baseProfileRevision: "1",
    statusText: null,
    firstName: null,
    lastName: null,
    birthday: null,
    phone: null,
  };
  expect(changesOf(typed({}), ADA, { hasPronouns: false, hasLinks: false })).toEqual(always);
  const draft = typed({ displayName: " Ada ", username: "countess", pronouns: " she ", aboutMe: " " });
  expect(changesOf(draft, ADA, { hasPronouns: true, hasLinks: true })).toEqual({
    ...always,
    username: "countess",
    pronouns: "she",
    aboutMe: null,
    links: [],
  });
});
