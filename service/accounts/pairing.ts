/**
 * Setting up a browser from a device that is set up already. The new browser shows a code; the other device finds it
 * by that code and leaves the account's seed, sealed so that only the new browser can open it.
 */
import * as v from "valibot";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import { bareCode, newToken, readableCode } from "../secrets";
import type { Service } from "../service";
import { checkCertificate } from "./device-proof";
import * as field from "./fields";
import type { AccountRecord } from "./records";
import { signedInUser } from "./sessions";

const LIFETIME_MS = 10 * 60_000;
const FIND_LIMIT = { times: 20, withinMs: 10 * 60_000 };

interface Approval {
  username: string;
  identityKey: string;
  certificate: string;
  sealedIdentity: string;
  sealedEnc: string;
}

interface PairingRecord {
  id: string;
  code: string;
  deviceName: string;
  signingKey: string;
  encryptionKey: string;
  transferKey: string;
  expiresAt: number;
  approval: Approval | null;
}

function pairingTable({ store }: Service) {
  return store.table<PairingRecord>("pairings");
}

const startBody = v.object({
  deviceName: field.deviceName,
  signingKey: field.publicKey,
  encryptionKey: field.publicKey,
  transferKey: field.publicKey,
});
const approveBody = v.object({
  certificate: field.base64,
  sealedIdentity: field.base64,
  sealedEnc: field.publicKey,
});

export function pairingRoutes(service: Service): Routes {
  const pairings = pairingTable(service);
  const isLive = (pairing: PairingRecord) => pairing.expiresAt > service.now();

  return {
    "POST /v1/pairing": async (call) => {
      const device = await call.json(startBody);
      const pairing = { id: newToken(), code: readableCode(10), expiresAt: service.now() + LIFETIME_MS };
      service.store.together(() => {
        pairings.removeWhere((other) => !isLive(other));
        pairings.put({ ...device, ...pairing, approval: null });
      });
      return { pairingId: pairing.id, code: pairing.code, expiresAt: pairing.expiresAt };
    },

    "GET /v1/pairing/:id": (call) => {
      const pairing = pairings.get(call.param("id"));
      // The browser asks until it hears an end, so a pairing that is gone counts as expired too.
      if (!pairing || !isLive(pairing)) return { status: "expired" };
      return pairing.approval ? { status: "approved", ...pairing.approval } : { status: "pending" };
    },

    "POST /v1/pairing/find": async (call) => {
      const code = bareCode((await call.json(v.object({ code: field.code }))).code);
      const { user } = signedInUser(service, call);
      service.limits.attempt(`pairing:${user.id}`, FIND_LIMIT);
      const pairing = pairings.find((candidate) => candidate.code === code && isLive(candidate));
      if (!pairing) throw new ApiFailure(404, "not_found", "That code doesn't exist or has expired.");
      const { id, deviceName, signingKey, encryptionKey, transferKey, expiresAt } = pairing;
      return { pairingId: id, deviceName, signingKey, encryptionKey, transferKey, expiresAt };
    },

    "POST /v1/pairing/:id/approve": async (call) => {
      const approval = await call.json(approveBody);
      const open = () => {
        const { user } = signedInUser(service, call);
        const pairing = pairings.get(call.param("id"));
        if (!pairing || !isLive(pairing) || pairing.approval) {
          throw new ApiFailure(404, "not_found", "That code was used already or has expired.");
        }
        return { user, pairing };
      };
      const { user, pairing } = open();
      await checkCertificate(user.identityKey, { ...pairing, certificate: approval.certificate });
      // Another device may have been faster while the signature was checked.
      open();
      const { username, identityKey } = user;
      pairings.update(pairing.id, { approval: { username, identityKey, ...approval } });
      return { ok: true };
    },
  };
}

/** For an account that ends: what its devices have approved names it. */
export function forgetPairings(service: Service, { userId }: AccountRecord): void {
  const user = service.users.get(userId ?? "");
  if (user) pairingTable(service).removeWhere(({ approval }) => approval?.identityKey === user.identityKey);
}
