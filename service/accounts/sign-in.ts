/** Signing in with a password or with a device's key, renewing the session, and signing out. */
import * as v from "valibot";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import type { Service } from "../service";
import { accountByEmail } from "./accounts";
import { type DeviceProof, provenDevice } from "./device-proof";
import { refuseEnded } from "./ended-accounts";
import * as field from "./fields";
import { hasLiveCode, limitCodeRequests } from "./one-time-codes";
import { attemptSignIn, passwordMatches } from "./passwords";
import type { AccountRecord } from "./records";
import { sendVerification } from "./registration";
import {
  endSessions,
  openAccountSession,
  openDeviceSession,
  refreshSession,
  signedInSession,
} from "./sessions";
import { afterSecondStep } from "./two-step";

const loginBody = v.object({
  email: field.email,
  password: field.password,
  deviceName: field.deviceName,
  device: v.optional(field.deviceProof),
  totpCode: v.optional(field.code),
});

export function signInRoutes(service: Service): Routes {
  return {
    "POST /v1/auth/challenge": () => ({ nonce: service.challenges.issue() }),

    "POST /v2/auth/login": async (call) => {
      const { email, password, deviceName, device, totpCode } = await call.json(loginBody);
      if (device) refuseEnded(service, device.deviceId);
      const forgive = attemptSignIn(service, email);
      const account = accountByEmail(service, email);
      if (!(await passwordMatches(service, password, account?.password)) || !account) {
        throw new ApiFailure(401, "invalid_credentials", "That email and password don't match.");
      }
      forgive();
      if (!account.verified) {
        if (!hasLiveCode(service, "verify-email", email)) {
          limitCodeRequests(service, "verify-email", email);
          sendVerification(service, account);
        }
        throw new ApiFailure(403, "email_unverified", "Confirm your email address first.");
      }
      const deviceId = await ownDevice(service, account, device);
      return afterSecondStep(service, account.id, totpCode, () =>
        openAccountSession(service, account, deviceId, deviceName),
      );
    },

    "POST /v2/auth/refresh": async (call) => {
      const { refreshToken } = await call.json(v.object({ refreshToken: v.string() }));
      return refreshSession(service, refreshToken);
    },

    "POST /v2/auth/logout": (call) => {
      const session = signedInSession(service, call);
      endSessions(service, ({ id }) => id === session.id);
      return { ok: true };
    },

    "POST /v1/auth/login": async (call) => {
      const proof = await call.json(field.deviceProof);
      refuseEnded(service, proof.deviceId);
      const device = await provenDevice(service, proof);
      if (service.accounts.listBy("userId", device.userId).length > 0) {
        // The key alone must not undo a sign-out that only the password may undo.
        throw new ApiFailure(403, "account_required", "Sign in with your email and password.");
      }
      return { userId: device.userId, deviceId: device.id, ...openDeviceSession(service, device.id) };
    },
  };
}

/** The device that the new session belongs to; none when the browser isn't one of the account's devices yet. */
export async function ownDevice(
  service: Service,
  account: AccountRecord,
  proof: DeviceProof | undefined,
): Promise<string | null> {
  if (!proof) return null;
  const device = await provenDevice(service, proof);
  if (device.userId === account.userId) return device.id;
  throw new ApiFailure(403, "other_account", "This device belongs to a different Vantro account.");
}
