import { signedInUser } from "../accounts/sessions";
import type { Call } from "../http";
import type { Service } from "../service";

/** People are in calls with one of their devices. */
export interface Caller {
  userId: string;
  deviceId: string;
}

export function callerOf(service: Service, request: Call): Caller {
  const { user, session } = signedInUser(service, request);
  return { userId: user.id, deviceId: session.deviceId };
}
