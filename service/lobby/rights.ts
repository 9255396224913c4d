import { signedInUser } from "../accounts/sessions";
import type { Call } from "../http";
import { demand, type Standing, standingIn } from "../rights/standing";
import type { Service } from "../service";

/** For whoever wants to change the front page of the community that the address names. */
export function editedOrg(service: Service, call: Call): Standing {
  const { user } = signedInUser(service, call);
  const standing = standingIn(service, call.param("org"), user.id);
  demand(standing.rights, "workspace.edit", "Only owners and admins can change the lobby.");
  return standing;
}
