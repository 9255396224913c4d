/** What people see of themselves and each other. */
import * as v from "valibot";
import { pairingFingerprint } from "../src/crypto/pairing";
import type { UserRecord } from "./accounts/records";
import { signedInUser } from "./accounts/sessions";
import { ApiFailure } from "./failure";
import type { Routes } from "./router";
import type { Service } from "./service";

const MOST_FOUND = 20;
const MOST_ASKED = 200;

export function peopleRoutes(service: Service): Routes {
  return {
    "GET /v1/users/me": async (call) => {
      return { user: await describeProfile(service, signedInUser(service, call).user) };
    },

    "GET /v1/users/search": (call) => {
      const { user } = signedInUser(service, call);
      const words = (call.url.searchParams.get("q") ?? "").trim().toLowerCase().replace(/^@/, "");
      if (words === "") return { users: [] };
      const found = service.users.filter(
        ({ id, username, displayName }) =>
          id !== user.id && (username.includes(words) || displayName.toLowerCase().includes(words)),
      );
      return { users: found.slice(0, MOST_FOUND).map((person) => describePerson(service, person)) };
    },

    "GET /v1/users/:id": async (call) => {
      signedInUser(service, call);
      const user = service.users.get(call.param("id"));
      if (!user) throw new ApiFailure(404, "not_found", "This profile isn't available to you.");
      return { user: await describeProfile(service, user) };
    },

    "POST /v1/users/devices": async (call) => {
      const { userIds } = await call.json(
        v.object({ userIds: v.pipe(v.array(v.string()), v.maxLength(MOST_ASKED)) }),
      );
      signedInUser(service, call);
      return { users: userIds.flatMap((id) => describeDevices(service, id) ?? []) };
    },
  };
}

/** The short form that lists carry. */
export function describePerson(service: Service, { id, username, displayName, avatarColor }: UserRecord) {
  const online = service.realtime.isOnline(id);
  return { id, username, displayName, avatarColor, online, presence: online ? "online" : "offline" };
}

async function describeProfile(service: Service, user: UserRecord) {
  const devices = service.devices.filter(({ userId }) => userId === user.id);
  return {
    ...describePerson(service, user),
    identityKey: user.identityKey,
    fingerprint: await pairingFingerprint(user.identityKey),
    lastSeenAt: Math.max(0, ...devices.map(({ lastSeenAt }) => lastSeenAt ?? 0)) || null,
    memberSince: user.createdAt,
  };
}

/** The keys by which others know what this person's devices have sealed and signed. */
export function describeDevices(service: Service, userId: string) {
  const user = service.users.get(userId);
  if (!user) return null;
  const devices = service.devices.filter((device) => device.userId === userId);
  const keysOf = ({ id, signingKey, encryptionKey, certificate }: (typeof devices)[number]) => {
    return { id, signingKey, encryptionKey, certificate };
  };
  return {
    userId,
    identityKey: user.identityKey,
    devices: devices.filter(({ revokedAt }) => revokedAt === null).map(keysOf),
    revokedDevices: devices.flatMap((device) =>
      device.revokedAt === null ? [] : [{ ...keysOf(device), revokedAt: device.revokedAt }],
    ),
  };
}
