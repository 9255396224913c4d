import { expect, it } from "vitest";
import { makeUser } from "../../../testing/records";
import { collectRoleMentions, type MentionableRole, mentionCandidates } from "./mentions";

const role = (name: string): MentionableRole => ({ id: name, name, color: null });
const ROLES = ["Head gardeners", "Helpers", "Bakers", "Hosts", "Gardeners' friends"].map(role);
const MEMBERS = [
  makeUser("me", { displayName: "Garda" }),
  makeUser("gus"),
  makeUser("u2", { displayName: "Olga" }),
  ...Array.from({ length: 9 }, (_, at) => makeUser(`h${at}`)),
];

it.each([
  ["ev", ["everyone"]],
  ["", ["everyone", "Head gardeners", "Helpers", "Bakers", "gus", "u2", "h0", "h1"]],
  ["g", ["Head gardeners", "Gardeners' friends", "gus", "u2"]],
  ["h", ["Head gardeners", "Helpers", "Hosts", "h0", "h1", "h2", "h3", "h4"]],
  ["x", []],
])('suggests for "@%s" everyone, at most three roles, then members by either name', (query, names) => {
  const mentionable = { all: true, roles: ROLES, members: MEMBERS, selfId: "me" };
  expect(mentionCandidates(query, mentionable).map(({ username }) => username)).toEqual(names);
});

it.each(["jos", "jös"])(
  'suggests people and roles for "@%s" whatever their accents, and by nickname',
  (query) => {
    const members = [makeUser("u1", { displayName: "José" }), makeUser("u2", { displayName: "Ben" })];
    const nicknames = new Map([["u2", "Big Joss"]]);
    const mentionable = { all: false, roles: [role("Jösters")], members, nicknames, selfId: "me" };
    expect(mentionCandidates(query, mentionable).map(({ displayName }) => displayName)).toEqual([
      "@Jösters",
      "José",
      "Big Joss",
    ]);
  },
);

it("offers everyone only where everyone may be called", () => {
  const mentionable = { all: false, roles: [], members: [], selfId: "me" };
  expect(mentionCandidates("ev", mentionable)).toEqual([]);
});

it.each([
  ["Ask @Head gardeners.", ["Head gardeners"]],
  ["@Head and @Head gardeners", ["Head gardeners", "Head"]],
  ["Dear @Headmaster and @head", []],
  ["Not any more", []],
])("finds the roles that %j still names", (text, named) => {
  expect(collectRoleMentions(text, [role("Head"), role("Head gardeners")])).toEqual(named);
});
