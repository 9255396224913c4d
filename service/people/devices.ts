/** The keys by which others know what a person's devices have sealed and signed. */
import type { Service } from "../service";

export function describeDevices(service: Service, userId: string) {
  const user = service.users.get(userId);
  if (!user) return null;
  const devices = service.devices.listBy("userId", userId);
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
