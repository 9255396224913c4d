/*
 * Writes live calls straight into the store, lets noteStays sample them at chosen times, and then
 * adds up minutes per person through staysThisWeek and minutesOf. The clock is a fixed start plus
 * the time passed, so the results are exact. The store lies in a temporary folder, which is closed
 * before it is deleted.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { newCall } from "../calls/course";
import { callTables } from "../calls/records";
import { Store } from "../store/store";
import { minutesOf, noteStays, staysThisWeek } from "./voice-time";

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const START = Date.UTC(2026, 4, 1);

const folder = mkdtempSync(join(tmpdir(), "vantro-voice-time-"));
const store = Store.open(folder);
afterAll(() => {
  store.close();
  rmSync(folder, { recursive: true });
});

/**
 * The name serves as call and conversation alike, and more comes last so that it can override
 * voiceRoom.
 */
function goOn(id: string, userIds: readonly string[], joinedAt: number, more: object = {}): void {
  const participants = userIds.map((userId) => ({ userId, deviceId: userId, joinedAt, absentSince: null }));
  const call = newCall({
    id,
    conversationId: id,
    conversationType: "CHANNEL",
    voiceRoom: true,
    createdBy: "ada",
    createdOn: "ada",
    video: false,
    createdAt: joinedAt,
    ringing: [],
    onlyFor: null,
    ...more,
  });
  callTables({ store }).live.put({ ...call, participants });
}

test("time in voice rooms is kept by the minute, counts once at a time, and for a week", () => {
  const at = (passed: number) => ({ store, now: () => START + passed });
  goOn("den", ["ada", "ben"], START);
  goOn("porch", ["ada"], START + 5 * MINUTE);
  goOn("private call", ["ben"], START, { voiceRoom: false });
  // At 30 seconds no whole minute has passed, so nothing is kept; 10:59 is cut down to 10.
  for (const passed of [30_000, 5 * MINUTE, 10 * MINUTE + 59_000]) noteStays(at(passed));
  callTables({ store }).live.remove("den");
  noteStays(at(20 * MINUTE));

  const minutes = (passed: number) => {
    const service = at(passed);
    const stays = ["den", "porch", "private call"].flatMap((id) => staysThisWeek(service, id));
    return Object.fromEntries(minutesOf(service, stays));
  };
  // Ada's stays of 0 to 10 and 5 to 20 overlap and make 20, not 25.
  expect(minutes(HOUR)).toEqual({ ada: 20, ben: 10 });
  // The week now begins at minute 8, which leaves Ada 8 to 20 and Ben 8 to 10.
  expect(minutes(7 * 24 * HOUR + 8 * MINUTE)).toEqual({ ada: 12, ben: 2 });
});
