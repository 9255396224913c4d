/** What people see of themselves and each other. */

import type { UserRecord } from "./accounts/records";
import { signedInUser } from "./accounts/sessions";
import { pairingFingerprint } from "./crypto-for-now";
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
  const { id, username, displayName, avatarColor, identityKey, createdAt } = user;
  const seen = service.devices.filter(({ userId }) => userId === id).map(({ lastSeenAt }) => lastSeenAt ?? 0);
  return {
    ...{ id, username, displayName, avatarColor, identityKey },
    fingerprint: await pairingFingerprint(identityKey),
    online: service.realtime.isOnline(id),
    lastSeenAt: Math.max(0, ...seen) || null,
    memberSince: createdAt,
  };
}
