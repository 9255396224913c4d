/** Making an account and proving that its address is one's own. */
import * as v from "valibot";
import { DAY_MS } from "../../contract/time/durations";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import type { Service } from "../service";
import { accountByEmail, addAccount, isTaken, isUnchanged } from "./accounts";
import * as field from "./fields";
import { isVerifiedBy, sendVerification } from "./mailbox-codes";
import { wrongCode } from "./one-time-codes";
import { newOwnerProof } from "./owner-proof";
import { accountWith, checkNewPassword, forgetGuesses, hashPassword } from "./passwords";
import type { AccountRecord } from "./records";

const REMINDERS = { times: 3, withinMs: DAY_MS };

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
      const hash = await hashPassword(service, password);
      const known = await accountWith(service, email, password);
      if (isTaken(service, email)) {
        // Only the address's owner may learn that it has an account, so the answer is the same as for a new one.
        sendReminder(service, email);
        return { ok: true };
      }
      service.store.together(() => {
        // What confirms the address instead needs an account, whoever made it.
        if (!sendVerification(service, email) && accountByEmail(service, email)) return;
        // Nobody has proved yet that the address is theirs, so nobody's attempt takes the place of a recent other one.
        const isOver = service.provenNow() - DAY_MS;
        service.accounts.removeWhere(
          ({ id, email: other, createdAt }) => other === email && id !== known?.id && createdAt <= isOver,
        );
        if (known && isUnchanged(service, known)) service.accounts.update(known.id, { name });
        else addAccount(service, { email, name, password: hash, verified: false });
      });
      return { ok: true };
    },

    "POST /v2/auth/email/verify": async (call) => {
      const { email, code, password } = await call.json(verifyBody);
      const known = await accountWith(service, email, password);
      // As it stands now: several codes may be tried at once.
      const account = known && isUnchanged(service, known) ? service.accounts.get(known.id) : undefined;
      // The same answer for a wrong password: it must not tell who has guessed one of the two.
      if (!account || !isVerifiedBy(service, account, code)) throw wrongCode();
      const ownerProof = service.store.together(() => {
        confirmAddress(service, account);
        return newOwnerProof(service, account.id);
      });
      return { verified: true, ownerProof };
    },

    "POST /v2/auth/email/resend": async (call) => {
      const { email } = await call.json(resendBody);
      if (isTaken(service, email)) sendReminder(service, email);
      else if (accountByEmail(service, email)) sendVerification(service, email);
      return { ok: true };
    },
  };
}

/** The address is this account's from now on, whoever else has registered it. */
export function confirmAddress(service: Service, { id, email }: AccountRecord): void {
  service.store.together(() => {
    service.accounts.removeWhere((other) => other.email === email && other.id !== id);
    forgetGuesses(service, service.accounts.update(id, { verified: true }));
  });
}

/** Those that were sent before say the same. */
function sendReminder(service: Service, email: string): void {
  if (service.limits.count(`reminder:${email}`, REMINDERS) > 0) return;
  const subject = "You already have a Vantro account. Sign in with it";
  service.mails.send({ to: email, subject, code: null });
}

export function checkInvitation(service: Service, inviteCode: string | undefined): void {
  if (service.invitation === null) return;
  if (!inviteCode) throw new ApiFailure(403, "invite_required", "You need an invitation to join.");
  if (inviteCode.trim() !== service.invitation) {
    throw new ApiFailure(403, "invalid_invite", "That invitation code doesn't work.");
  }
}
