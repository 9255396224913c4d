/*
 * Checks the names made from user agent strings, including the fallback for an empty one.
 */
import { expect, test } from "vitest";
import { defaultDeviceName, describeBrowserAndOs } from "./browser-name";

// The Edge row also contains "Chrome/" and "Safari/", so it passes only while Edge is looked for
// first.
test.each([
  ["Mozilla/5.0 (Windows NT 10.0) Chrome/146.0 Safari/537.36", "Chrome on Windows"],
  ["Mozilla/5.0 (Windows NT 10.0) Chrome/146.0 Safari/537.36 Edg/146.0", "Edge on Windows"],
  ["Mozilla/5.0 (Linux; Android 16) Gecko/148.0 Firefox/148.0", "Firefox on Android"],
  ["Mozilla/5.0 (X11; Linux x86_64) Chrome/146.0", "Chrome on Linux"],
  ["Mozilla/5.0 (iPhone; CPU iPhone OS 26_0 like Mac OS X) Version/26.0 Safari/604.1", "Safari on macOS"],
  ["", "Browser on the web"],
])("%s", (userAgent, name) => {
  expect(describeBrowserAndOs(userAgent)).toBe(name);
  expect(defaultDeviceName(userAgent)).toBe(`Vantro Web · ${name}`);
});
