import { afterEach, beforeEach, expect, test } from "vitest";
import { endOfDay, localDay } from "./guest-end-date-dialog";

const zone = process.env.TZ;
beforeEach(() => {
  process.env.TZ = "America/Los_Angeles";
});
afterEach(() => {
  process.env.TZ = zone;
});

test("a last day stays the same day, also west of Greenwich", () => {
  const end = endOfDay("2027-01-31") ?? 0;
  expect(new Date(end).toISOString()).toBe("2027-02-01T07:59:59.000Z");
  expect(localDay(end)).toBe("2027-01-31");
  expect(endOfDay("")).toBeNull();
});
