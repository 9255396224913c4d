/*
 * Runs typed slugs and links through their validators and compares the exact sentence, or null
 * where the text will do.
 */
import { expect, test } from "vitest";
import { validateInviteSlug, validateProfileLink } from "./community-settings-rules";

test.each([
  ["", null],
  [" Our-Community ", null],
  ["ab", "Use 3 to 32 characters."],
  ["x".repeat(33), "Use 3 to 32 characters."],
  ["our club", "Use lowercase letters, digits and hyphens."],
  ["club-", "It can't start or end with a hyphen."],
])("%j as the end of an invitation link", (slug, problem) => {
  expect(validateInviteSlug(slug)).toBe(problem);
});

test.each([
  [" ", "https://sill.example", "Give the link a name."],
  ["Site", "http://sill.example", "Use a link that starts with https://"],
  ["Site", "javascript:alert(1)", "Use a link that starts with https://"],
  ["Site", "https://", "Use a link that starts with https://"],
  ["Site", " https://sill.example ", null],
])("a link named %j to %s", (label, url, problem) => {
  expect(validateProfileLink({ label, url })).toBe(problem);
});
