import { expect, it } from "vitest";
import type { OwnUser } from "../../people/own-user";
import {
  afterSave,
  changesOf,
  checkBirthday,
  checkPhone,
  formOf,
  NOT_LOADED,
  type ProfileEditing,
  problemOf,
  receiveOwnUser,
} from "./profile-form";

const ADA = { displayName: "Ada", username: "ada", links: [], profileRevision: "1" } as unknown as OwnUser;
const OFFERED = { hasPronouns: true, hasLinks: true };

const loaded = receiveOwnUser(NOT_LOADED, ADA);
const typed = (patch: Partial<ProfileEditing["form"]>, editing = loaded): ProfileEditing => ({
  ...editing,
  form: { ...editing.form, ...patch },
});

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
  const link = (label: string, url: string) => problemOf(typed({ links: [{ label, url }] }).form);
  expect(link("Garden", " https://garden.example ")).toBeNull();
  for (const [label, url] of [
    [" ", "https://garden.example"],
    ["Garden", "http://garden.example"],
    ["Garden", "https://"],
  ] as const) {
    expect(link(label, url)).toMatch(/^Each link needs/);
  }
});

it("keeps the draft when another device was faster, and asks before it is saved", () => {
  const draft = typed({ statusText: "Here" });
  expect(receiveOwnUser(draft, { ...ADA, statusText: "There" })).toBe(draft);
  const overtaken = receiveOwnUser(draft, { ...ADA, statusText: "There", profileRevision: "2" });
  expect(overtaken).toEqual({ ...draft, isConflict: true });
  const dropped = receiveOwnUser({ ...overtaken, baseline: null }, { ...ADA, profileRevision: "2" });
  expect(dropped).toMatchObject({ isConflict: false, baseRevision: "2", form: formOf(ADA) });
});

it("follows the saved profile while nothing is typed", () => {
  const next = receiveOwnUser(loaded, { ...ADA, statusText: "There", profileRevision: "2" });
  expect([next.form.statusText, next.baseRevision, next.isConflict]).toEqual(["There", "2", false]);
});

it("doesn't lose what was typed during a save", () => {
  const sent = typed({ statusText: "Here" });
  const further = typed({ statusText: "Here and there" }, sent);
  const saved = { ...ADA, statusText: "Here", profileRevision: "2" };
  const after = receiveOwnUser(afterSave(further, sent.form, saved), saved);
  expect([after.form.statusText, after.isConflict]).toEqual(["Here and there", false]);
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
  expect(changesOf(loaded, ADA, { hasPronouns: false, hasLinks: false })).toEqual(always);
  const draft = typed({ displayName: " Ada ", username: "countess", pronouns: " she ", aboutMe: " " });
  expect(changesOf(draft, ADA, OFFERED)).toEqual({
    ...always,
    username: "countess",
    pronouns: "she",
    aboutMe: null,
    links: [],
  });
});
