/*
 * Tries addresses that an app may or may not have people sent back to.
 */
import { expect, test } from "vitest";
import { isAllowedRedirectUri } from "./redirect-uris";

// A host must match as a whole, so one that merely begins with localhost fails. Even an empty
// fragment is refused.
test.each([
  ["https://example.com/back?from=vantro", true],
  ["http://localhost:5173/back", true],
  ["http://[::1]:80/back", true],
  ["http://localhost.evil.test/", false],
  ["http://example.com/", false],
  ["https://example.com/#", false],
  ["https://mira@example.com/", false],
  ["vantro://home", false],
  ["/back", false],
])("%s: %s", (address, isAllowed) => {
  expect(isAllowedRedirectUri(address)).toBe(isAllowed);
});
