/** Giving the account another address: it changes over once the code that went to the new one has come back. */
import * as v from "valibot";
import { digitsOnly, maskEmail } from "../../contract/accounts/account-rules";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import type { Service } from "../service";
import { checkFree, checkMayMove, isTaken, moveAccount } from "./accounts";
import * as field from "./fields";
import { limitCodeRequests, sendCode, spendCode, wasSpent, wrongCode } from "./one-time-codes";
import { confirmPassword } from "./passwords";
import type { AccountRecord } from "./records";
import { signedInAccount } from "./sessions";

const MINUTES = 30;

interface EmailChangeRecord {
  /** Of the session in which the password was given. A new password ends it, and the change with it. */
  id: string;
  accountId: string;
  newEmail: string;
  expiresAt: number;
}

function changeTable({ store }: Service) {
  return store.table<EmailChangeRecord>("email-changes");
}

const startBody = v.object({ password: field.password, newEmail: field.email });

export function emailChangeRoutes(service: Service): Routes {
  const changes = changeTable(service);
  return {
    "POST /v2/account/email": async (call) => {
      const { password, newEmail } = await call.json(startBody);
      const { account, session } = signedInAccount(service, call);
      checkMayMove(service, account);
      await confirmPassword(service, call, account, password);
      if (newEmail === account.email) {
        throw new ApiFailure(400, "same_email", "That is your account's address already.");
      }
      limitCodeRequests(service, "change-email", account);
      const expiresAt = service.now() + MINUTES * 60_000;
      service.store.together(() => {
        changes.removeWhere((change) => change.id === session.id || change.expiresAt <= service.now());
        if (isTaken(service, newEmail)) {
          // Only the address's owner may learn that it has an account, so the answer is the same as for a free one.
          const subject = "Somebody wanted to move another Vantro account to your address. It stays yours";
          service.mails.send({ to: newEmail, subject, code: null });
          return;
        }
        const subject = "Confirm the new address of your Vantro account";
        sendCode(service, "change-email", session.id, { to: newEmail, subject, minutes: MINUTES });
        changes.put({ id: session.id, accountId: account.id, newEmail, expiresAt });
      });
      return { email: maskEmail(newEmail), expiresAt };
    },

    "POST /v2/account/email/confirm": async (call) => {
      const code = digitsOnly((await call.json(v.object({ code: field.code }))).code);
      const { account, session } = signedInAccount(service, call);
      const change = changes.get(session.id);
      // The first answer may have been lost.
      const isDone =
        change?.newEmail === account.email && wasSpent(service, "change-email", session.id, code);
      if (isDone) return { email: account.email };
      if (!change) throw wrongCode();
      spendCode(service, "change-email", session.id, code, () => {
        checkFree(service, change.newEmail);
        moveAccount(service, account, change.newEmail);
      });
      return { email: change.newEmail };
    },
  };
}

/** For an account that ends. */
export function forgetEmailChanges(service: Service, account: AccountRecord): void {
  changeTable(service).removeWhere(({ accountId }) => accountId === account.id);
}
