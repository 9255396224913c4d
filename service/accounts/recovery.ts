/** Ways back into an account: a reset code by e-mail, or a recovery code when the address itself is lost. */
import * as v from "valibot";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import { bareCode, digest, inGroups, newToken, readableCode } from "../secrets";
import type { Service } from "../service";
import {
  accountByEmail,
  checkFree,
  checkMayMove,
  emailStaysUntil,
  isUnchanged,
  moveAccount,
  tellOwner,
} from "./accounts";
import * as field from "./fields";
import { endFreshStart } from "./fresh-start";
import { mailboxCode, sendResetCode, spendResetCode } from "./mailbox-codes";
import { limitCodeRequests, sendCode, spendCode, wasSpent, wrongCode } from "./one-time-codes";
import { forgetPasskeys } from "./passkeys";
import { checkNewPassword, confirmPassword, forgetGuesses, hashPassword, passwordMatches } from "./passwords";
import type { AccountRecord } from "./records";
import { endSessions, signedInAccount } from "./sessions";
import { forgetNewTwoStep } from "./two-step";

const RECOVERY_CODES = 10;
const CONFIRM_MINUTES = 30;

/** An account on its way to a new address. The id is the digest of the ticket that the client holds. */
interface MoveRecord {
  id: string;
  accountId: string;
  newEmail: string;
  /** Digest of the recovery code that began it. */
  recoveryCode: string;
  expiresAt: number;
}

function moveTable({ store }: Service) {
  return store.table<MoveRecord>("moves");
}

const passwordBody = v.object({ password: field.password });
const resetBody = v.object({ email: field.email, code: field.code, newPassword: field.password });
const startBody = v.object({ email: field.email, code: field.code, newEmail: field.email });
const completeBody = v.object({ ticket: v.string(), code: field.code, newPassword: field.password });

export function recoveryRoutes(service: Service): Routes {
  const moves = moveTable(service);
  return {
    "POST /v2/auth/password/forgot": async (call) => {
      const { email } = await call.json(v.object({ email: field.email }));
      if (accountByEmail(service, email)) sendResetCode(service, email);
      return { ok: true };
    },

    "POST /v2/auth/password/reset": async (call) => {
      const { email, code, newPassword } = await call.json(resetBody);
      checkNewPassword(newPassword, email);
      const before = accountByEmail(service, email);
      // Strangers needn't make the service work for a guess.
      if (!before || !mailboxCode(service, "reset-password", email, code)) throw wrongCode();
      const password = await hashPassword(service, call, newPassword);
      const matches = await passwordMatches(service, call, newPassword, before.password);
      const isSame = matches && isUnchanged(service, before);
      const account = accountByEmail(service, email);
      const reset = mailboxCode(service, "reset-password", email, code);
      if (!account || !reset || (reset.spent && !isSame)) throw wrongCode();
      // The first answer may have been lost.
      if (reset.spent) return { ok: true };
      service.store.together(() => {
        spendResetCode(service, reset);
        forgetMoves(service, account);
        // Many set the one again that they had forgotten, and the key backup still opens with it.
        replaceForgottenPassword(service, account.id, password, isSame ? account.keyBackup : null);
      });
      return { ok: true };
    },

    "POST /v2/auth/recover/start": async (call) => {
      const { email, code, newEmail } = await call.json(startBody);
      const account = accountByEmail(service, email);
      const recoveryCode = digest(bareCode(code));
      const isOver = (move: MoveRecord) => move.expiresAt <= service.now();
      // The answer may have been lost, and with it the account's last code.
      const begun = moves.find(
        (move) =>
          move.recoveryCode === recoveryCode &&
          move.accountId === account?.id &&
          move.newEmail === newEmail &&
          !isOver(move),
      );
      // Wrong ones aren't counted: nobody guesses one of 10^17, and the count would keep out whoever has a right one.
      if (!account?.recoveryCodes || !(begun || account.recoveryCodes.codes.includes(recoveryCode))) {
        throw new ApiFailure(403, "invalid_recovery_code", "That email and recovery code don't match.");
      }
      checkMayMove(service, account, account.recoveryCodes.createdAt);
      checkFree(service, newEmail);
      limitCodeRequests(service, "recover-account", account);
      const ticket = newToken();
      const id = digest(ticket);
      const subject = "Confirm the new address of your Vantro account";
      const mail = { to: newEmail, subject, minutes: CONFIRM_MINUTES };
      const codes = account.recoveryCodes.codes.filter((left) => left !== recoveryCode);
      const recoveryCodes = { ...account.recoveryCodes, codes };
      const move = service.store.together(() => {
        moves.removeWhere((move) => move === begun || isOver(move));
        service.accounts.update(account.id, { recoveryCodes });
        const expiresAt = sendCode(service, "recover-account", id, mail);
        return moves.put({ id, accountId: account.id, newEmail, recoveryCode, expiresAt });
      });
      return { ticket, email: newEmail, expiresAt: move.expiresAt };
    },

    "POST /v2/auth/recover/complete": async (call) => {
      const { ticket, code, newPassword } = await call.json(completeBody);
      const move = moves.get(digest(ticket));
      if (!move) throw expired();
      checkNewPassword(newPassword, move.newEmail);
      const password = await hashPassword(service, call, newPassword);
      const account = service.accounts.get(move.accountId);
      if (!account) throw expired();
      const answer = { email: move.newEmail, remainingCodes: account.recoveryCodes?.codes.length ?? 0 };
      const wasMoved = wasSpent(service, "recover-account", move.id, code);
      if (wasMoved && (await passwordMatches(service, call, newPassword, account.password))) return answer;
      checkFree(service, move.newEmail);
      spendCode(service, "recover-account", move.id, code, () => {
        moveAccount(service, account, move.newEmail);
        replaceForgottenPassword(service, account.id, password, null);
      });
      return answer;
    },

    "GET /v2/account/recovery-codes": (call) => {
      const { recoveryCodes } = signedInAccount(service, call).account;
      if (!recoveryCodes) return { remaining: 0, total: 0, createdAt: null };
      const { codes, total, createdAt } = recoveryCodes;
      return { remaining: codes.length, total, createdAt };
    },

    "POST /v2/account/recovery-codes": async (call) => {
      const { password } = await call.json(passwordBody);
      const { account } = signedInAccount(service, call);
      await confirmPassword(service, call, account, password);
      const codes = Array.from({ length: RECOVERY_CODES }, () => readableCode(12));
      const createdAt = service.now();
      const recoveryCodes = { codes: codes.map(digest), total: codes.length, createdAt };
      keepRecoveryCodes(service, account, recoveryCodes);
      tellOwner(service, account, "New recovery codes were made for your Vantro account");
      return { codes: codes.map(inGroups), createdAt };
    },

    "POST /v2/account/recovery-codes/revoke": async (call) => {
      const { password } = await call.json(passwordBody);
      const { account } = signedInAccount(service, call);
      await confirmPassword(service, call, account, password);
      keepRecoveryCodes(service, account, null);
      return { ok: true };
    },
  };
}

/** What somebody has begun with one of the codes before ends with them. */
function keepRecoveryCodes(
  service: Service,
  account: AccountRecord,
  recoveryCodes: AccountRecord["recoveryCodes"],
): void {
  service.store.together(() => {
    service.accounts.update(account.id, { recoveryCodes });
    forgetMoves(service, account);
  });
}

/** A key backup opens with the password under which it was made, and goes with it. */
function replaceForgottenPassword(
  service: Service,
  accountId: string,
  password: string,
  keyBackup: AccountRecord["keyBackup"],
): void {
  // The code reached the address, which is all that confirming it would have shown.
  const account = service.accounts.update(accountId, { password, keyBackup, verified: true });
  endSessions(service, (session) => session.accountId === accountId);
  forgetGuesses(service, account);
  endFreshStart(service, account);
  forgetNewTwoStep(service, account);
  forgetNewWays(service, account);
}

/** Whoever began afresh may have been a thief, who comes back by what they have made for themselves. */
export function forgetNewWays(service: Service, account: AccountRecord): void {
  if (emailStaysUntil(service, account) === null) return;
  const { beganAfreshAt = 0, identities, recoveryCodes } = account;
  forgetPasskeys(service, account, beganAfreshAt);
  service.accounts.update(account.id, {
    identities: identities.filter(({ connectedAt }) => connectedAt < beganAfreshAt),
    recoveryCodes: recoveryCodes && recoveryCodes.createdAt < beganAfreshAt ? recoveryCodes : null,
  });
  const subject =
    "Passkeys, connected accounts and recovery codes from after your Vantro account began afresh don't open it any more";
  tellOwner(service, account, subject);
}

function expired(): ApiFailure {
  return new ApiFailure(400, "expired", "This recovery has expired. Start again.");
}

/** Nobody goes on who has begun to move the account to another address. */
export function forgetMoves(service: Service, account: AccountRecord): void {
  moveTable(service).removeWhere(({ accountId }) => accountId === account.id);
}
