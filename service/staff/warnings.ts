/** How people stand with the service's staff, and the staff's side of it. */
import * as v from "valibot";
import { DAY_MS } from "../../contract/time/durations";
import { signedInAdministrator } from "../accounts/administrators";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import { visibleWords } from "../names";
import { levelOf, type WarningRecord, warningsOf, warningTable } from "../rights/warnings";
import type { Routes } from "../router";
import { newId } from "../secrets";
import type { Service } from "../service";

const warningBody = v.object({
  username: v.string(),
  reason: v.pipe(visibleWords, v.maxLength(500)),
  days: v.pipe(v.number(), v.integer(), v.minValue(1), v.maxValue(365)),
});

export function warningRoutes(service: Service): Routes {
  return {
    "GET /v2/account/standing": (call) => {
      const warnings = warningsOf(service, signedInUser(service, call).user.id);
      return { level: levelOf(warnings), warnings: warnings.map(describe) };
    },

    "POST /v1/admin/warnings": async (call) => {
      const { username, reason, days } = await call.json(warningBody);
      signedInAdministrator(service, call);
      const user = service.users.find((other) => other.username === username);
      if (!user) throw new ApiFailure(404, "not_found", "There is nobody with that username.");
      const createdAt = service.now();
      const times = { createdAt, expiresAt: createdAt + days * DAY_MS };
      const warning = warningTable(service).put({ id: newId("wrn"), userId: user.id, reason, ...times });
      return { warning: describe(warning) };
    },
  };
}

function describe({ id, reason, createdAt, expiresAt }: WarningRecord) {
  return { id, reason, createdAt, expiresAt };
}
