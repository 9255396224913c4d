/** The browsers and phones that hold an account's keys: joining with a certificate, listing, removing. */
import * as v from "valibot";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import { newId } from "../secrets";
import type { Service } from "../service";
import { ADDRESS_STAYS_DAYS, isAbandoned, tellOwner } from "./accounts";
import { checkCertificate, type DeviceKeys } from "./device-proof";
import * as field from "./fields";
import { closeFreshStart, mayBeginAfresh } from "./fresh-start";
import { forgetCodes } from "./one-time-codes";
import { forgetPairings } from "./pairing";
import type { AccountRecord, DeviceRecord, SessionRecord, UserRecord } from "./records";
import { forgetNewWays } from "./recovery";
import { endSessions, enrollingAccount, noteDevice, signedInUser } from "./sessions";
import { addUser } from "./users";

const enrolBody = v.object({
  /** Only an account's first device sends it: it makes the account's identity. */
  identityKey: v.optional(field.publicKey),
  device: v.object({
    name: field.deviceName,
    signingKey: field.publicKey,
    encryptionKey: field.publicKey,
    certificate: field.base64,
  }),
  nonce: v.string(),
  signature: field.base64,
});

export function deviceRoutes(service: Service): Routes {
  service.realtime.onOnline(({ deviceId }) => noteDevice(service, deviceId));
  service.realtime.onOffline(({ deviceId }) => noteDevice(service, deviceId));
  return {
    "POST /v2/account/devices": async (call) => {
      const { identityKey, device, nonce, signature } = await call.json(enrolBody);
      const { account } = enrollingAccount(service, call);
      const purpose = identityKey === undefined ? "add-device" : "register";
      await service.challenges.check(purpose, nonce, device.signingKey, signature);
      const certifier = identityKey ?? identityOf(service, account.id)?.identityKey;
      if (!certifier) throw new ApiFailure(409, "no_identity", "This account has no encryption keys yet.");
      await checkCertificate(certifier, device);
      // The session may have ended, or got a device, while the signatures were checked.
      const { session } = enrollingAccount(service, call);
      return service.store.together(() => enrol(service, account.id, session, identityKey, device));
    },

    "GET /v1/devices": (call) => {
      const { user, session } = signedInUser(service, call);
      const devices = service.devices
        .listBy("userId", user.id)
        // Until its first request, nobody has its keys: the page that made them may have gone.
        .filter(({ lastSeenAt }) => lastSeenAt !== null)
        .map(({ id, name, signingKey, createdAt, lastSeenAt, revokedAt }) => {
          return { id, name, signingKey, createdAt, lastSeenAt, revokedAt, current: id === session.deviceId };
        });
      return { devices };
    },

    "DELETE /v1/devices/:id": (call) => {
      const { user } = signedInUser(service, call);
      const device = service.devices.get(call.param("id"));
      if (device?.userId !== user.id || device.revokedAt !== null) {
        throw new ApiFailure(404, "not_found", "That device was removed already.");
      }
      service.store.together(() => {
        service.devices.update(device.id, { revokedAt: service.now() });
        endSessions(service, ({ deviceId }) => deviceId === device.id);
        announceDevices(service, user.id);
      });
      return { ok: true };
    },
  };
}

/** Runs without a pause, so that two devices can't both become the first one. */
function enrol(
  service: Service,
  accountId: string,
  session: SessionRecord,
  identityKey: string | undefined,
  device: DeviceKeys & { name: string },
) {
  const known = identityOf(service, accountId);
  const same = service.devices.find(({ signingKey }) => signingKey === device.signingKey);
  if (same) {
    // The answer to the first attempt was lost; the keys are the proof that this is the same browser.
    if (same.userId !== known?.id || same.revokedAt !== null) {
      throw new ApiFailure(409, "key_in_use", "These keys belong to another device. Start again.");
    }
    return enrolled(service, session, known, same, "existing");
  }
  const user = identityKey === undefined ? known : firstIdentity(service, accountId, session, identityKey);
  if (!user) throw new ApiFailure(409, "no_identity", "This account has no encryption keys yet.");
  // A browser that never got the answer starts again with new keys, and nobody has those of its first attempt.
  service.devices.removeWhere(({ id, lastSeenAt }) => id === session.deviceId && lastSeenAt === null);
  const added = service.devices.put({
    ...device,
    id: newId("dev"),
    userId: user.id,
    createdAt: service.now(),
    lastSeenAt: null,
    revokedAt: null,
  });
  announceDevices(service, user.id);
  return enrolled(service, session, user, added, identityKey === undefined ? "device" : "identity");
}

function enrolled(
  service: Service,
  session: SessionRecord,
  user: UserRecord,
  device: DeviceRecord,
  result: "identity" | "device" | "existing",
) {
  service.sessions.update(session.id, { deviceId: device.id });
  return { userId: user.id, deviceId: device.id, username: user.username, result };
}

function firstIdentity(
  service: Service,
  accountId: string,
  session: SessionRecord,
  identityKey: string,
): UserRecord {
  const account = service.accounts.get(accountId);
  if (!account) throw new ApiFailure(401, "unauthorized", "Sign in again to continue.");
  const known = identityOf(service, accountId);
  if (known && mayBeginAfresh(service, session)) return beginAfresh(service, account, session, identityKey);
  if (known && !isAbandoned(service, account)) {
    throw new ApiFailure(409, "identity_exists", "This account has encryption keys already. Sign in again.");
  }
  if (known) {
    const devices = new Set(service.devices.listBy("userId", known.id).map(({ id }) => id));
    endSessions(
      service,
      ({ id, deviceId }) => id !== session.id && deviceId !== null && devices.has(deviceId),
    );
    service.devices.removeWhere(({ id }) => devices.has(id));
    return service.users.update(known.id, { identityKey });
  }
  const user = addUser(service, account.name, identityKey);
  service.accounts.update(accountId, { userId: user.id });
  return user;
}

/** Under the same name, with its friends and communities. Whatever only the old keys open goes with them. */
function beginAfresh(
  service: Service,
  account: AccountRecord,
  session: SessionRecord,
  identityKey: string,
): UserRecord {
  const userId = account.userId ?? "";
  forgetPairings(service, account);
  forgetCodes(service, account);
  closeFreshStart(service, account);
  // A thief who does it twice would have recovery codes from before.
  forgetNewWays(service, account);
  const now = service.now();
  service.accounts.update(account.id, { keyBackup: null, beganAfreshAt: now });
  const devices = new Set(service.devices.listBy("userId", userId).map(({ id }) => id));
  for (const id of devices) {
    const revokedAt = service.devices.get(id)?.revokedAt ?? now;
    service.devices.update(id, { revokedAt, hasOldKeys: true });
  }
  endSessions(
    service,
    ({ id, accountId, deviceId }) =>
      id !== session.id && (accountId === account.id || devices.has(deviceId ?? "")),
  );
  const user = service.users.update(userId, { identityKey });
  for (const area of service.areas) area.beginAfresh?.(service, userId);
  const subject = `Your Vantro account began afresh, and its earlier devices were signed out. If somebody else did it, choose "I forgot my password" within ${ADDRESS_STAYS_DAYS} days`;
  tellOwner(service, account, subject);
  return user;
}

function identityOf(service: Service, accountId: string): UserRecord | undefined {
  const userId = service.accounts.get(accountId)?.userId;
  return userId ? service.users.get(userId) : undefined;
}

function announceDevices(service: Service, userId: string): void {
  service.realtime.sendToUsers([userId], { t: "devices.changed", userId });
}
