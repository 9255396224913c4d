/** What people see of themselves and each other. */

import { pairingFingerprint } from "../src/crypto/pairing";
import type { UserRecord } from "./accounts/records";
import { signedInUser } from "./accounts/sessions";
import type { Routes } from "./router";
import type { Service } from "./service";

export function peopleRoutes(service: Service): Routes {
  return {
    "GET /v1/users/me": async (call) => {
      return { user: await describeProfile(service, signedInUser(service, call).user) };
    },
  };
}

async function describeProfile(service: Service, user: UserRecord) {
  const { createdAt, ...shown } = user;
  const devices = service.devices.filter(({ userId }) => userId === user.id);
  return {
    ...shown,
    fingerprint: await pairingFingerprint(user.identityKey),
    online: service.realtime.isOnline(user.id),
    lastSeenAt: Math.max(0, ...devices.map(({ lastSeenAt }) => lastSeenAt ?? 0)) || null,
    memberSince: createdAt,
  };
}
