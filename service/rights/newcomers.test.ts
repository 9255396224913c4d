import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join as pathOf } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { Service } from "../service";
import { Store } from "../store/store";
import { activityAlertOf, closed, lockAgainstRaid } from "./newcomers";
import { changeSafety, safetyOf } from "./safety";
import { orgTables } from "./tables";

function openOrg() {
  const folder = mkdtempSync(pathOf(tmpdir(), "vantro-newcomers-"));
  const store = Store.open(folder);
  onTestFinished(() => {
    store.close();
    rmSync(folder, { recursive: true });
  });
  let now = 1_000_000;
  // Nothing else of the service decides about it.
  const service = { store, now: () => now } as Service;
  let count = 0;
  const join = (people: number) => {
    for (let number = 0; number < people; number++) {
      const userId = `u${++count}`;
      orgTables(service).members.put({
        id: `o:${userId}`,
        orgId: "o",
        userId,
        role: "MEMBER",
        roleIds: [],
        nickname: null,
        title: null,
        joinedAt: now,
        expiresAt: null,
      });
      lockAgainstRaid(service, "o");
    }
  };
  const pass = (milliseconds: number) => {
    now += milliseconds;
  };
  return { service, join, pass };
}

test("a crowd is told to the moderators, and a raid closes the community for a while", () => {
  const { service, join, pass } = openOrg();
  const alert = () => activityAlertOf(service, safetyOf(service, "o"));
  join(9);
  expect(alert()).toBeNull();
  join(1);
  expect(alert()).toMatchObject({ count: 10 });
  pass(61_000);
  join(59);
  expect(closed(service, "o")).toBeNull();
  join(1);
  expect(closed(service, "o")?.code).toBe("community_locked");
  expect(safetyOf(service, "o").lockReason).toBe("raid");
  pass(15 * 60_000);
  expect([closed(service, "o"), alert()]).toEqual([null, null]);
  changeSafety(service, "o", { raidProtection: false, activityAlerts: false });
  join(60);
  expect([closed(service, "o"), alert()]).toEqual([null, null]);
});
