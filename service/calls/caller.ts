import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import type { Service } from "../service";

/** People are in calls with one of their devices. */
export interface Caller {
  userId: string;
  deviceId: string;
}

export function callerOf(service: Service, request: Call): Caller {
  const { user, session } = signedInUser(service, request);
  if (session.deviceId === null) {
    throw new ApiFailure(403, "identity_required", "Finish setting up this device first.");
  }
  return { userId: user.id, deviceId: session.deviceId };
}
