/** How much a community uses, for those who look after it. */
import { signedInUser } from "../accounts/sessions";
import { storedIn } from "../attachments/storage";
import { activeRoles } from "../communities/describe-role";
import { countInvitations } from "../communities/invitations";
import type { Call } from "../http";
import { channelsIn, countPeople } from "../rights/org-members";
import { demand, standingIn } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { describeLimits, measure } from "./figures";

/**
 * Fixed, unlike the administrator's overview, where the period can be chosen. Days without any use
 * count too.
 */
const MEASURED_DAYS = 30;

export function usageRoutes(service: Service): Routes {
  // Both routes pass through here, so neither can answer without the check. It needs a signed-in
  // person with a standing in the community and the right to view usage; demand throws if that
  // right is missing.
  const open = (call: Call) => {
    const { user } = signedInUser(service, call);
    const { org, rights } = standingIn(service, call.param("org"), user.id);
    demand(rights, "workspace.usage.view", "You can't see how much this community uses.");
    return org;
  };
  return {
    "GET /v1/orgs/:org/usage": (call) => {
      const org = open(call);
      // The names on the left take their values by position, so they must stay in the order of the
      // roles on the right.
      const [owners, admins, members, guests] = (["OWNER", "ADMIN", "MEMBER", "GUEST"] as const).map((role) =>
        countPeople(service, org.id, { role }),
      );
      const channels = channelsIn(service, org.id);
      // Archived channels are told apart and not counted twice: of 7 channels with 2 archived, the
      // answer says 5 and 2.
      const archivedChannels = channels.filter(({ archived }) => archived).length;
      const { categories } = orgTables(service);
      // The total is a count of its own without a role, not the sum of the four.
      return {
        members: { total: countPeople(service, org.id), owners, admins, members, guests },
        structure: {
          categories: categories.listBy("orgId", org.id).length,
          channels: channels.length - archivedChannels,
          archivedChannels,
        },
        files: storedIn(service, org.id),
        invitations: { active: countInvitations(service, org.id) },
        roles: { custom: activeRoles(service, org).length },
        metered: measure(service, org, MEASURED_DAYS),
      };
    },

    "GET /v1/orgs/:org/plan": (call) => ({ capabilities: describeLimits(service, open(call)) }),
  };
}
