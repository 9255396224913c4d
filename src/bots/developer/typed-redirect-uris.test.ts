/*
 * Runs validateRedirectUris over typed texts, each beside the cleaned list or the one problem
 * expected.
 */
import { expect, test } from "vitest";
import { validateRedirectUris } from "./typed-redirect-uris";

const one = "https://a.test/";
// Eleven equal lines report the number, not the repetition, as that is checked first. The quote is
// cut at 80: 15 characters of address and 65 of x.
test.each([
  [` ${one} \n\n`, { uris: [one] }],
  [" \n", { problem: "Add at least one redirect URI." }],
  [`${one}\n`.repeat(11), { problem: "Up to 10 redirect URIs." }],
  [`${one}\n${one}`, { problem: "Each redirect URI once." }],
  [`${one}\n${one}A`, { uris: [one, `${one}A`] }],
  [
    `${one}${"x".repeat(500)}`,
    { problem: expect.stringMatching(/^"https:\/\/a\.test\/x{65}" isn't allowed/) },
  ],
])("reads %j", (typed, expected) => {
  expect(validateRedirectUris(typed)).toEqual(expected);
});
