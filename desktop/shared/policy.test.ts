/*
 * Checks the rules shared by host and page at their edges: app paths, local addresses, preferences
 * and session tokens. The address checks answer true or false, while the two validators throw, so
 * their cases also fix which message each kind of bad input gets.
 */
import { describe, expect, test } from "vitest";
import { ORIGIN } from "../../contract/deployment";
import { isAppPath, isLocalPage, validatePreferences, validateTokens } from "./policy";

// The longest path that passes has 600 characters: 6 for `/home/` and 594 letters. One more letter
// fails. The line break at the end fails too, because `$` without the multiline flag matches only
// at the very end of the text.
test.each([
  ["/", true],
  ["/home", true],
  ["/home/", true],
  ["/home/c/abc/thread/m1", true],
  ["/join/a%20b", true],
  ["", false],
  ["//", false],
  ["/Home", false],
  ["/homes", false],
  ["/nowhere", false],
  ["/home?x=1", false],
  ["/home//c", false],
  ["/home/c\n", false],
  ["/capture-picker", false],
  [`/home/${"a".repeat(594)}`, true],
  [`/home/${"a".repeat(595)}`, false],
])("app path %j: %j", (path, expected) => {
  expect(isAppPath(path)).toBe(expected);
});

// Comparing parsed origins makes port 443 equal to none, while a prefix comparison would also let
// through a host that merely begins with the app's. A user name is not part of the origin and
// needs its own check.
test.each([
  [ORIGIN, true],
  [`${ORIGIN}/home?x=1#top`, true],
  [`${ORIGIN}:443/home`, true],
  [`${ORIGIN}:8443/home`, false],
  [`${ORIGIN}/v1/me`, false],
  [`${ORIGIN}.evil.example/home`, false],
  [`${ORIGIN.replace("//", "//someone@")}/home`, false],
  [`${ORIGIN.replace("https", "http")}/home`, false],
  ["/home", false],
])("local page %s: %j", (address, expected) => {
  expect(isLocalPage(address)).toBe(expected);
});

// A key that is present with the value undefined is refused, unlike a missing key. One bad entry
// refuses the whole object, even beside a valid `closeToTray`.
test.each([
  [null, "Invalid preferences"],
  ["auto", "Invalid preferences"],
  [[], "Invalid preferences"],
  [{ cacheMB: "256" }, "Invalid preference value"],
  [{ cacheMB: 1024 }, "Invalid preference value"],
  [{ closeToTray: undefined }, "Invalid preference value"],
  [{ constructor: true }, "Invalid preference value"],
  [{ closeToTray: false, theme: "dark" }, "Invalid preference value"],
])("preferences %j are refused: %s", (value, message) => {
  expect(() => validatePreferences(value)).toThrow(message);
});

describe("session tokens", () => {
  // Each value sits on a limit: the longest and the shortest text, the earliest and the latest
  // time. The cases below step just past them, for example 16,385 characters or 2 ** 53.
  const tokens = {
    accessToken: "a".repeat(16_384),
    accessTokenExpiresAt: 0,
    refreshToken: "r",
    refreshTokenExpiresAt: Number.MAX_SAFE_INTEGER,
    sessionId: "s",
  };

  test("pass at the edges of their limits", () => {
    expect(validateTokens(tokens)).toEqual(tokens);
  });

  // The field names are checked before the values, so an empty array, which has no keys, fails on
  // its fields and not as a non-object.
  test.each([
    [null, "Invalid session"],
    [[], "Invalid session fields"],
    [{ ...tokens, admin: true }, "Invalid session fields"],
    [{ ...tokens, sessionId: "" }, "Invalid session token"],
    [{ ...tokens, accessToken: "a".repeat(16_385) }, "Invalid session token"],
    [{ ...tokens, refreshToken: 5 }, "Invalid session token"],
    [{ ...tokens, accessTokenExpiresAt: 1.5 }, "Invalid session expiry"],
    [{ ...tokens, accessTokenExpiresAt: "5" }, "Invalid session expiry"],
    [{ ...tokens, refreshTokenExpiresAt: -1 }, "Invalid session expiry"],
    [{ ...tokens, refreshTokenExpiresAt: 2 ** 53 }, "Invalid session expiry"],
  ])("are refused when malformed (%#)", (value, message) => {
    // An `Error` is compared by its whole message. A plain string would match as a part, and
    // "Invalid session" is the beginning of all the other messages.
    expect(() => validateTokens(value)).toThrow(new Error(message));
  });
});
