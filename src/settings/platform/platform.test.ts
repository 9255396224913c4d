/*
 * Pins down the wording and thresholds of the service health texts, and how typed limits turn into
 * a set of changes. The cases sit right on the boundaries, so a threshold moved by one fails here.
 */
import { expect, it } from "vitest";
import type { ServiceHealth } from "../../../contract/service-health";
import { formatUptime, measuredOr, slowOrFailingRoutes } from "./health-texts";
import { limitChanges, limitTexts } from "./limit-changes";

it("tells a time in the unit of which there are two", () => {
  // Each pair straddles a change of unit, and parts are cut off, not rounded: 7199 s is almost 120
  // minutes but reads "119 min".
  const times = [119, 120, 7199, 7200, 172_799, 172_800];
  expect(times.map(formatUptime)).toEqual(["119 s", "2 min", "119 min", "2 h", "47 h", "2 days"]);
});

it("picks out the requests that fail or take a second", () => {
  const route = (p95Ms: number | null, serverErrors = 0) => ({
    route: "GET /",
    count: 1,
    serverErrors,
    p95Ms,
  });
  // Of these thirteen routes only the one with 999 ms is left out. A p95Ms of null is picked as
  // well, and the result stops at eight in the given order: 1000, null, the one with an error,
  // then five of the nine with 2000.
  const routes = [route(999), route(1000), route(null), route(1, 1), ...Array(9).fill(route(2000))];
  const metrics = { routes } as unknown as ServiceHealth["metrics"];
  expect(slowOrFailingRoutes({ metrics })).toEqual(routes.slice(1, 9));
  expect(measuredOr({ available: false, reason: "no app" }, () => "")).toBe("not measured: no app");
});

const MIB = 1024 * 1024;
/**
 * The 2.4 MiB are uneven on purpose: the text holds whole megabytes, so even an untouched form
 * reads back as 2 MiB and reports that as a change.
 */
const limits = [
  { key: "members", limit: 50 },
  { key: "storage.bytes", limit: 2.4 * MIB },
];

it.each([
  ["what isn't touched, but in whole megabytes", {}, { "storage.bytes": 2 * MIB }],
  [
    "a limit that is taken away",
    { members: " ", "storage.bytes": "0" },
    { members: null, "storage.bytes": 0 },
  ],
  ["a new one", { "roles.custom": "7", "storage.bytes": "" }, { "roles.custom": 7, "storage.bytes": null }],
  ["less than nothing", { members: "-1" }, null],
  ["half a member", { members: "2.5" }, null],
  ["half a megabyte", { "storage.bytes": "0.5" }, null],
  ["a word", { groups: "many" }, null],
])("reads limits: %s", (_what, typed, changes) => {
  // The typed values lie over the texts of the current limits, as in a form. One unreadable entry
  // makes the whole result null, including the storage change that would otherwise be there.
  expect(limitChanges(limits, { ...limitTexts(limits), ...typed })).toEqual(changes);
});
