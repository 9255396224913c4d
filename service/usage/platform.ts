/** What whoever runs the service sees of all communities, and how much they let each of them have. */
import * as v from "valibot";
import { isAdministrator, signedInAdministrator } from "../accounts/administrators";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import { LIMITED, ownLimits, setLimits } from "../org-limits";
import { log } from "../rights/activity-log";
import { nameChanges } from "../rights/change-names";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { countAll, measure } from "./figures";

/**
 * Any other number of days is answered with 30.
 */
const PERIODS = [7, 30, 90];

/**
 * Zero is a real limit and allows none at all; it is null that lifts a limit.
 */
const limit = v.pipe(v.number(), v.safeInteger(), v.minValue(0));
/**
 * Names outside LIMITED are refused. A body may name just some of them.
 */
const limitsBody = v.object({ limits: v.record(v.picklist(LIMITED), v.nullable(limit)) });

export function platformRoutes(service: Service): Routes {
  return {
    "GET /v1/platform/me": (call) => {
      return { platformAdmin: isAdministrator(service, signedInUser(service, call).user.id) };
    },

    "GET /v1/admin/usage": (call) => {
      signedInAdministrator(service, call);
      // A missing value becomes 0 and a word becomes NaN. Neither is in PERIODS, so both end up as
      // 30.
      const asked = Number(call.url.searchParams.get("days"));
      const days = PERIODS.includes(asked) ? asked : 30;
      const workspaces = orgTables(service).orgs.filter(() => true);
      return {
        days,
        workspaces: workspaces.map((org) => {
          const { metrics } = measure(service, org, days);
          const measured = metrics.map(({ metric, total }) => [metric, total]);
          // The measured totals come last and win where both parts use the same name.
          const usage = { ...countAll(service, org), ...Object.fromEntries(measured) };
          const { id, name, createdAt } = org;
          return { id, name, createdAt, usage, limits: listLimits(service, id) };
        }),
      };
    },

    "PUT /v1/admin/orgs/:org/limits": async (call) => {
      // Waiting for the body comes first. From the check of the administrator to the writing there
      // is no further wait in which rights or the community could change.
      const { limits } = await call.json(limitsBody);
      const user = signedInAdministrator(service, call);
      const org = orgTables(service).orgs.get(call.param("org"));
      if (!org) throw new ApiFailure(404, "not_found", "That community isn't there any more.");
      // The limits and their entry in the activity log are written as one piece of work.
      service.store.together(() => {
        setLimits(service, org.id, limits);
        log(service, org.id, user.id, { action: "org.limits", detail: nameChanges(limits) });
      });
      // Read back after the change, so the answer also holds limits that this request didn't name.
      return { limits: listLimits(service, org.id) };
    },
  };
}

function listLimits(service: Service, orgId: string) {
  return Object.entries(ownLimits(service, orgId)).map(([key, own]) => ({ key, limit: own }));
}
