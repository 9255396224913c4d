/** Keeping members quiet for a while. */
import * as v from "valibot";
import { DAY_MS } from "../../contract/time/durations";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import { moment } from "../moment";
import { log } from "../rights/activity-log";
import { announceOrg } from "../rights/org-members";
import { endTimeouts, setTimeoutOf } from "../rights/sanctions";
import { demand, Standings, standingIn } from "../rights/standing";
import type { Routes } from "../router";
import type { Service } from "../service";
import { inUtc } from "./moments";
import { checkSubject, reason } from "./subject";

/** Whoever is to stay away for longer can be banned. */
const LONGEST_MS = 28 * DAY_MS;

/**
 * Null ends a timeout, but the field itself has to be there. A missing or blank reason becomes
 * null.
 */
const timeoutBody = v.object({ until: v.nullable(moment), reason });

export function timeoutRoutes(service: Service): Routes {
  return {
    "PUT /v1/orgs/:org/members/:user/timeout": async (call) => {
      const { until, reason } = await call.json(timeoutBody);
      const { user } = signedInUser(service, call);
      const standing = standingIn(service, call.param("org"), user.id);
      const { org } = standing;
      const userId = call.param("user");
      demand(standing.rights, "members.timeout", "You can't time out members of this community.");
      checkSubject(service, standing, userId);
      // Looks up the target's standing, not the caller's. checkSubject lets through people who
      // have left, since they can still be banned, but a timeout needs a present member.
      if (!new Standings(service, userId).in(org.id)) {
        throw new ApiFailure(404, "not_found", "That person isn't in the community any more.");
      }
      // The present moment itself is refused, and exactly 28 days from now is accepted. The
      // service's clock counts, so a device that runs a minute fast goes past the limit when it
      // asks for the full 28 days.
      if (until !== null && (until <= service.now() || until > service.now() + LONGEST_MS)) {
        throw new ApiFailure(
          400,
          "invalid_request",
          "A timeout lasts up to 28 days. Check this device's clock.",
        );
      }
      const action = until === null ? "member.timeout_end" : "member.timeout";
      // Joins whichever parts exist: time and reason give "until … · spam", a lifted timeout with
      // a reason gives the reason alone, and with neither the detail is null.
      const detail = [until !== null && `until ${inUtc(until)}`, reason].filter(Boolean).join(" · ") || null;
      service.store.together(() => {
        setTimeoutOf(service, org.id, userId, until);
        log(service, org.id, user.id, { action, target: userId, detail });
      });
      // Comes after the timeout is stored, so whoever reloads on hearing it sees the new state.
      announceOrg(service, org.id);
      return { timeoutUntil: until };
    },
  };
}

/** Whose time is over may write again without having to ask. */
export function freeTimedOut(service: Service): void {
  // Only the people whose timeout has just ended are told, and if there are none, nothing is sent.
  const userIds = endTimeouts(service);
  if (userIds.length > 0) service.realtime.sendToUsers(userIds, { t: "org.updated" });
}
