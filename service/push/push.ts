/**
 * Remembers under which token the push provider reaches a browser while no page of it is open. A service on this machine
 * has no provider, so it sends nothing, and doesn't offer push messages to its clients either.
 */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import type { Call } from "../http";
import type { Routes } from "../router";
import type { Service } from "../service";

interface PushRecord {
  /** The device's. */
  id: string;
  token: string;
  registeredAt: number;
}

function pushTable({ store }: Service) {
  return store.table<PushRecord>("push");
}

const putBody = v.object({ token: v.pipe(v.string(), v.minLength(1), v.maxLength(4096)) });

export function pushRoutes(service: Service): Routes {
  const registrations = pushTable(service);
  // A device that was removed never comes back for its messages.
  registrations.removeWhere(({ id }) => service.devices.get(id)?.revokedAt !== null);

  const ownDevice = (call: Call) => signedInUser(service, call).session.deviceId;
  return {
    "PUT /v1/devices/current/fcm": async (call) => {
      const { token } = await call.json(putBody);
      registrations.put({ id: ownDevice(call), token, registeredAt: service.now() });
      return { ok: true };
    },
    "DELETE /v1/devices/current/fcm": (call) => {
      registrations.remove(ownDevice(call));
      return { ok: true };
    },
  };
}

/** For an account that ends. */
export function forgetRegistrations(service: Service, userId: string): void {
  for (const { id } of service.devices.listBy("userId", userId)) pushTable(service).remove(id);
}
