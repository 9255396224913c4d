/*
 * Pins where the kinds of search divide: an address needs two characters before the colon and a
 * dot after it, a phone number seven digits.
 */
import { expect, test } from "vitest";
import { classifyPeopleQuery, normalizeFederatedAddress } from "./people-query";

test.each([
  ["@Ada:chat.example.org", "address"],
  ["ada:chat.example", "address"],
  ["ada:localhost", "name"],
  ["a:chat.example", "name"],
  ["+1 234 567", "phone"],
  ["12-34 56", "name"],
  [" ada ", "name"],
])("'%s' is a search by %s", (text, kind) => expect(classifyPeopleQuery(text)).toBe(kind));

test("an address gets its sign", () => {
  expect(normalizeFederatedAddress(" Ada:Chat.example ")).toBe("@ada:chat.example");
});
