/*
 * Checks which presence mode is in force at a given time, and which requests follow when a new one
 * is set.
 */
import { describe, expect, it, test } from "vitest";
import { makeEngine } from "../testing/engine";
import { effectivePresenceMode, setPresence } from "./presence";

// The clock stands at 10, so 9 is over and 11 is not. "away" is no known mode and falls back to
// "auto".
test.each([
  ["dnd", 9, "auto"],
  ["dnd", 11, "dnd"],
  ["idle", null, "idle"],
  ["away", null, "auto"],
  [null, null, "auto"],
])("%s until %s is in force as %s", (mode, until, inForce) => {
  expect(effectivePresenceMode(mode, until, 10)).toBe(inForce);
});

describe("setting the presence", () => {
  // In the last row a pause the user set by itself must survive: no second request is expected.
  it.each([
    ["dnd", false, { notificationsPausedUntil: 5000 }],
    ["idle", true, { notificationsPausedUntil: null }],
    ["idle", false, undefined],
  ] as const)("to %s, from do not disturb: %s, changes the pause to %j", async (mode, wasDnd, pause) => {
    const answers = { "PUT /v1/users/me/presence": null, "PATCH /v1/users/me": null };
    const engine = await makeEngine({ answers });
    // The refresh that follows isn't answered here.
    await setPresence(engine, mode, 5000, wasDnd).catch(() => {});
    // Leaves only the changes, in the order they were sent: presence first, then the pause.
    const changes = engine.requests.filter(({ route }) => !route.startsWith("GET"));
    expect(changes.map(({ body }) => body)).toEqual([{ mode, until: 5000 }, pause].filter(Boolean));
  });
});
