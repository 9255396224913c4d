import { ApiFailure } from "../failure";
import type { Call } from "../http";
import type { Service } from "../service";
import { appointedAccounts } from "./appointments";
import type { UserRecord } from "./records";
import { signedInUser } from "./sessions";

/** Whether somebody looks after the service itself. */
export function isAdministrator(service: Service, userId: string): boolean {
  const appointed = appointedAccounts(service);
  return service.accounts.listBy("userId", userId).some(({ id }) => appointed.includes(id));
}

export function signedInAdministrator(service: Service, call: Call): UserRecord {
  const { user } = signedInUser(service, call);
  if (isAdministrator(service, user.id)) return user;
  throw new ApiFailure(403, "forbidden", "Only who runs this service can do that.");
}
