/** The account's sealed identity seed: kept here, opened only on the owner's devices, released against a code. */
import * as v from "valibot";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import type { Service } from "../service";
import * as field from "./fields";
import { codeOwner, sendCodeFor, spendCode } from "./one-time-codes";
import { confirmPassword } from "./passwords";
import { enrollingAccount, signedInAccount } from "./sessions";

const CODE_MINUTES = 15;

const positive = v.pipe(v.number(), v.integer(), v.minValue(1));
const saveBody = v.object({
  password: field.password,
  backup: v.object({
    version: positive,
    iterations: positive,
    salt: field.base64,
    nonce: field.base64,
    ciphertext: field.base64,
    identityKey: field.publicKey,
  }),
});

export function keyBackupRoutes(service: Service): Routes {
  return {
    "GET /v2/account/key-backup": (call) => {
      const { keyBackup } = enrollingAccount(service, call).account;
      return { exists: keyBackup !== null, updatedAt: keyBackup?.updatedAt ?? null };
    },

    "PUT /v2/account/key-backup": async (call) => {
      const { password, backup } = await call.json(saveBody);
      const { account } = signedInAccount(service, call);
      await confirmPassword(service, call, account, password);
      const user = account.userId === null ? undefined : service.users.get(account.userId);
      if (user?.identityKey !== backup.identityKey) {
        throw new ApiFailure(409, "other_identity", "That backup holds the keys of a different account.");
      }
      const updatedAt = service.now();
      service.accounts.update(account.id, { keyBackup: { blob: backup, updatedAt } });
      return { updatedAt };
    },

    "DELETE /v2/account/key-backup": (call) => {
      service.accounts.update(signedInAccount(service, call).account.id, { keyBackup: null });
      return { ok: true };
    },

    "POST /v2/account/key-backup/unlock/start": (call) => {
      const signedIn = enrollingAccount(service, call);
      const { email, keyBackup } = signedIn.account;
      if (!keyBackup) throw noBackup();
      const mail = { subject: "Open your Vantro messages on a new device", minutes: CODE_MINUTES };
      return { email, expiresAt: sendCodeFor(service, "unlock-keys", signedIn, mail), delivery: "email" };
    },

    "POST /v2/account/key-backup/unlock": async (call) => {
      const { code = "" } = await call.json(v.object({ code: v.optional(field.code) }));
      const signedIn = enrollingAccount(service, call);
      const { keyBackup } = signedIn.account;
      if (!keyBackup) throw noBackup();
      return spendCode(service, "unlock-keys", codeOwner(signedIn), code, () => keyBackup.blob);
    },
  };
}

function noBackup(): ApiFailure {
  return new ApiFailure(404, "no_backup", "There's no key backup. Use your recovery key or your phone.");
}
