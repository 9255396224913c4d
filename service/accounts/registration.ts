/** Making an account and proving that its address is one's own. */
import * as v from "valibot";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import type { Service } from "../service";
import { accountByEmail, addAccount, isUnchanged } from "./accounts";
import * as field from "./fields";
import { checkCode, limitCodeRequests, sendCode } from "./one-time-codes";
import { checkNewPassword, hashPassword, passwordMatches } from "./passwords";
import type { AccountRecord } from "./records";

const registerBody = v.object({
  name: field.displayName,
  email: field.email,
  password: field.password,
  inviteCode: v.optional(field.code),
});
const verifyBody = v.object({ email: field.email, code: field.code, password: field.password });
const resendBody = v.object({ email: field.email });

export function registrationRoutes(service: Service): Routes {
  return {
    "POST /v2/auth/register": async (call) => {
      const { name, email, password, inviteCode } = await call.json(registerBody);
      checkNewPassword(password, email);
      checkInvitation(service, inviteCode);
      limitCodeRequests(service, "verify-email", email);
      const hash = await hashPassword(service, password);
      const known = accountByEmail(service, email);
      if (known?.verified) {
        // Only the address's owner may learn that it has an account, so the answer is the same as for a new one.
        sendReminder(service, email);
        return { ok: true };
      }
      service.store.together(() => {
        // Nobody has proved yet that the address is theirs, so the latest attempt counts.
        const account = known
          ? service.accounts.update(known.id, { name, password: hash })
          : addAccount(service, { email, name, password: hash, verified: false });
        sendVerification(service, account);
      });
      return { ok: true };
    },

    "POST /v2/auth/email/verify": async (call) => {
      const { email, code, password } = await call.json(verifyBody);
      const account = accountByEmail(service, email);
      // Not spent: when the answer is lost, the client asks again with the same code.
      checkCode(service, "verify-email", email, code);
      const matches = await passwordMatches(service, password, account?.password);
      // Somebody else may have registered the address with a password of theirs meanwhile.
      if (!account || !matches || !isUnchanged(service, account)) {
        throw new ApiFailure(403, "invalid_credentials", "That email and password don't match.");
      }
      service.accounts.update(account.id, { verified: true });
      return { verified: true };
    },

    "POST /v2/auth/email/resend": async (call) => {
      const { email } = await call.json(resendBody);
      limitCodeRequests(service, "verify-email", email);
      const account = accountByEmail(service, email);
      if (account?.verified) sendReminder(service, email);
      else if (account) sendVerification(service, account);
      return { ok: true };
    },
  };
}

function sendReminder(service: Service, email: string): void {
  const subject = "You already have a Vantro account. Sign in with it";
  service.mails.send({ to: email, subject, code: null });
}

export function sendVerification(service: Service, account: AccountRecord): void {
  sendCode(service, "verify-email", account.email, {
    to: account.email,
    subject: "Confirm your Vantro address",
    minutes: 15,
  });
}

export function checkInvitation(service: Service, inviteCode: string | undefined): void {
  if (service.invitation === null) return;
  if (!inviteCode) throw new ApiFailure(403, "invite_required", "You need an invitation to join.");
  if (inviteCode.trim() !== service.invitation) {
    throw new ApiFailure(403, "invalid_invite", "That invitation code doesn't work.");
  }
}
