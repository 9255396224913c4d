/*
 * Holds the rules for typed emails, passwords, names and codes to their exact sentences, so
 * rewording one of them breaks a test here. The long inputs sit on both sides of a limit.
 */
import { expect, test } from "vitest";
import { digitsOnly, maskEmail, validateDisplayName, validateEmail, validatePassword } from "./account-rules";

const LONG = "Enter an email address like you@example.com.";

// The part from the @ on has 12 characters, so 242 letters before it reach the limit of 254
// exactly, and 243 go over it.
test.each([
  [" Ada@Example.org ", null],
  ["  ", "Enter your email address."],
  ["ada@localhost", LONG],
  ["ada@.org", LONG],
  ["ada@example.", LONG],
  ["ada lovelace@example.org", LONG],
  ["ada@home@example.org", LONG],
  ["ada\u001b[2J@example.org", LONG],
  ["ada@example.\u009b2Jorg", LONG],
  [`${"a".repeat(242)}@example.org`, null],
  [`${"a".repeat(243)}@example.org`, LONG],
])("the address %j", (email, problem) => {
  expect(validateEmail(email)).toBe(problem);
});

// A sheep is two UTF-16 units but counts as one character: nine are too few although their string
// length is 18, and 128 still fit.
test.each([
  ["ten chars!", null],
  ["nine char", "Use at least 10 characters."],
  ["🐑".repeat(9), "Use at least 10 characters."],
  ["🐑".repeat(128), null],
  ["x".repeat(129), "Use at most 128 characters."],
  [" ADA@example.org", "Your password can't be your email address."],
])("the password %j", (password, problem) => {
  expect(validatePassword(password, "Ada@example.org ")).toBe(problem);
});

test("names are counted without the space around them", () => {
  expect(validateDisplayName(" ")).toBe("Enter your name.");
  expect(validateDisplayName(` ${"é".repeat(80)} `)).toBeNull();
  expect(validateDisplayName("é".repeat(81))).toBe("Use at most 80 characters.");
});

// The last @ divides the address; with nothing before it, no part is shown.
test.each([
  ["ada@example.org", "a***@example.org"],
  ["a@b@example.org", "a***@example.org"],
  ["@example.org", "***"],
  ["ada", "***"],
])("of %s shows %s", (email, masked) => {
  expect(maskEmail(email)).toBe(masked);
});

test("codes keep their digits only", () => {
  expect(digitsOnly(" 123-45 6")).toBe("123456");
});
