/** Making an account and proving that its address is one's own. */
import * as v from "valibot";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import type { Service } from "../service";
import { accountByEmail, addAccount, isTaken, isUnchanged, tellOwner } from "./accounts";
import * as field from "./fields";
import { mailboxCode, sendVerification } from "./mailbox-codes";
import { wrongCode } from "./one-time-codes";
import { checkNewPassword, forgetGuesses, hashPassword, passwordMatches } from "./passwords";

/** Six digits could be guessed. */
const CONFIRM_LIMIT = { times: 10, withinMs: 60 * 60_000 };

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
      const { name, email, password: typed, inviteCode } = await call.json(registerBody);
      checkNewPassword(typed, email);
      checkInvitation(service, inviteCode);
      const password = await hashPassword(service, call, typed);
      service.store.together(() => {
        if (!isTaken(service, email)) {
          service.accounts.removeWhere((other) => other.email === email);
          addAccount(service, { email, name, password, verified: false });
        }
        writeToRegistered(service, email);
      });
      return { ok: true };
    },

    "POST /v2/auth/email/verify": async (call) => {
      const { email, code, password } = await call.json(verifyBody);
      service.limits.attempt(`confirm:${email}`, CONFIRM_LIMIT);
      const account = accountByEmail(service, email);
      const isTheirs = await passwordMatches(service, call, password, account?.password);
      // The same answer for a wrong password: it must not tell who has guessed one of the two.
      if (!account || !isTheirs || !isUnchanged(service, account)) throw wrongCode();
      if (!mailboxCode(service, "verify-email", email, code)) throw wrongCode();
      service.accounts.update(account.id, { verified: true });
      forgetGuesses(service, account);
      return { verified: true };
    },

    "POST /v2/auth/email/resend": async (call) => {
      const { email } = await call.json(resendBody);
      if (accountByEmail(service, email)) writeToRegistered(service, email);
      return { ok: true };
    },
  };
}

/** Only the address's owner may learn that it has an account already, so the answer is the same as for a new one. */
function writeToRegistered(service: Service, email: string): void {
  if (isTaken(service, email))
    tellOwner(service, { email }, "You already have a Vantro account. Sign in with it");
  else sendVerification(service, email);
}

export function checkInvitation(service: Service, inviteCode: string | undefined): void {
  if (service.invitation === null) return;
  if (!inviteCode) throw new ApiFailure(403, "invite_required", "You need an invitation to join.");
  if (inviteCode.trim() !== service.invitation) {
    throw new ApiFailure(403, "invalid_invite", "That invitation code doesn't work.");
  }
}
