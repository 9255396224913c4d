/** Signing in with a password or with a device's key, renewing the session, and signing out. */
import * as v from "valibot";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import type { Service } from "../service";
import { provenDevice } from "./device-proof";
import { refuseEnded } from "./ended-accounts";
import * as field from "./fields";
import { endFreshStart } from "./fresh-start";
import { sendVerification } from "./mailbox-codes";
import { accountWith } from "./passwords";
import type { AccountRecord, DeviceRecord } from "./records";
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
      const { email, password, deviceName, device: proof, totpCode } = await call.json(loginBody);
      if (proof) refuseEnded(service, proof.deviceId);
      const device = proof ? await provenDevice(service, proof) : null;
      const account = await accountWith(service, call, email, password);
      if (!account.verified) {
        sendVerification(service, email);
        throw new ApiFailure(403, "email_unverified", "Confirm your email address first.");
      }
      const deviceId = ownDevice(account, device);
      return afterSecondStep(service, account.id, totpCode, () => {
        const grant = openAccountSession(service, account, deviceId, deviceName);
        if (deviceId !== null) endFreshStart(service, account);
        return grant;
      });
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
export function ownDevice(account: AccountRecord, device: DeviceRecord | null): string | null {
  if (!device || device.userId === account.userId) return device?.id ?? null;
  throw new ApiFailure(403, "other_account", "This device belongs to a different Vantro account.");
}
