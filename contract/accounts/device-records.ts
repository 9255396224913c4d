/** Devices: the account's own, the public keys of everybody's, and pairing with a phone. */
import * as v from "valibot";
import { orNull, record } from "../reading/record";

/** One device of the signed-in account. */
export const AccountDevice = record({
  id: v.string(),
  name: v.string(),
  signingKey: v.string(),
  createdAt: v.number(),
  lastSeenAt: orNull(v.number()),
  revokedAt: orNull(v.number()),
  /** This very device. */
  current: v.boolean(),
});
export type AccountDevice = v.InferOutput<typeof AccountDevice>;

export const DeviceKeys = record({
  id: v.string(),
  signingKey: v.string(),
  encryptionKey: v.string(),
  certificate: v.string(),
});
export type DeviceKeys = v.InferOutput<typeof DeviceKeys>;

export const RevokedDeviceKeys = record({ ...DeviceKeys.entries, revokedAt: v.number() });
export type RevokedDeviceKeys = v.InferOutput<typeof RevokedDeviceKeys>;

/** One person's identity with the devices that it vouches for. */
export const DeviceBundle = record({
  userId: v.string(),
  identityKey: v.string(),
  devices: v.array(DeviceKeys),
  revokedDevices: v.optional(v.array(RevokedDeviceKeys), []),
});
export type DeviceBundle = v.InferOutput<typeof DeviceBundle>;

/** The answer to a sign-in with the device key alone. */
export const DeviceSessionAnswer = record({
  userId: v.string(),
  deviceId: v.string(),
  sessionToken: v.string(),
  expiresAt: v.number(),
});
export type DeviceSessionAnswer = v.InferOutput<typeof DeviceSessionAnswer>;

export const PairingStart = record({ pairingId: v.string(), code: v.string(), expiresAt: v.number() });
export type PairingStart = v.InferOutput<typeof PairingStart>;

export const PairingStatus = v.variant("status", [
  record({ status: v.literal("pending") }),
  record({ status: v.literal("expired") }),
  record({
    status: v.literal("approved"),
    username: v.string(),
    identityKey: v.string(),
    certificate: v.string(),
    sealedIdentity: v.string(),
    sealedEnc: v.string(),
  }),
]);
export type PairingStatus = v.InferOutput<typeof PairingStatus>;
