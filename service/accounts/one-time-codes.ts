/**
 * Six-digit codes that travel by e-mail and work once. Each belongs to somebody whom the service knows by a session or a
 * ticket, so that nobody else uses up its tries. See `mailbox-codes.ts` for what strangers can ask for.
 */
import { ApiFailure } from "../failure";
import { digest, digitCode, matchesDigest } from "../secrets";
import type { Service } from "../service";
import { forgetMailboxCodes } from "./mailbox-codes";
import type { AccountRecord } from "./records";
import type { SignedInAccount } from "./sessions";

/** What a code is for; a code for one purpose is worth nothing for another. */
export type CodePurpose = "recover-account" | "unlock-keys" | "change-email" | "begin-afresh";

interface CodeRecord {
  id: string;
  code: string;
  expiresAt: number;
  triesLeft: number;
  /** A spent code is kept until it expires: the answer may be lost, and the client asks again. */
  spent?: boolean;
}

const TRIES = 5;
/** For all sessions of an account: six digits could be guessed by whoever opens one after the other. */
const SENDING_LIMIT = { times: 10, withinMs: 15 * 60_000 };

const table = (service: Service) => service.store.table<CodeRecord>("codes");
const keyOf = (purpose: CodePurpose, owner: string) => `${purpose}:${owner}`;

export function limitCodeRequests({ limits }: Service, purpose: CodePurpose, { id }: AccountRecord): void {
  limits.attempt(`code:${purpose}:${id}`, SENDING_LIMIT);
}

/** Each session has its own: whoever else knows the password takes neither the code nor the tries from the owner. */
export function codeOwner({ account, session }: SignedInAccount): string {
  return `${session.id}:${account.id}`;
}

/** Sends a code to the account's address for a session that may be anybody's who knows the password. */
export function sendCodeFor(
  service: Service,
  purpose: CodePurpose,
  signedIn: SignedInAccount,
  mail: { subject: string; minutes: number },
): number {
  limitCodeRequests(service, purpose, signedIn.account);
  return sendCode(service, purpose, codeOwner(signedIn), { ...mail, to: signedIn.account.email });
}

/** Sends a new code, which replaces the owner's earlier one; gives the time at which it expires. */
export function sendCode(
  service: Service,
  purpose: CodePurpose,
  owner: string,
  mail: { to: string; subject: string; minutes: number },
): number {
  const code = digitCode();
  const expiresAt = service.now() + mail.minutes * 60_000;
  const codes = table(service);
  service.store.together(() => {
    codes.removeWhere((record) => record.expiresAt <= service.now());
    codes.put({ id: keyOf(purpose, owner), code: digest(code), expiresAt, triesLeft: TRIES });
  });
  service.mails.send({ to: mail.to, subject: mail.subject, code });
  return expiresAt;
}

/**
 * Refuses a wrong code, which costs a try, with words that don't tell whether the owner has one at all. A right one is used
 * up together with what it is good for, or is still good afterwards.
 */
export function spendCode<T>(
  service: Service,
  purpose: CodePurpose,
  owner: string,
  code: string,
  change: () => T,
): T {
  const known = liveCode(service, purpose, owner);
  if (!known || known.spent || !isRight(service, known, code)) throw wrongCode();
  return service.store.together(() => {
    table(service).update(keyOf(purpose, owner), { spent: true });
    return change();
  });
}

export function wrongCode(): ApiFailure {
  const message = "That code is wrong or has expired. Check it, or ask for a new one.";
  return new ApiFailure(400, "invalid_code", message);
}

/** Whether the owner has used this very code up. A wrong one costs a try here, too. */
export function wasSpent(service: Service, purpose: CodePurpose, owner: string, code: string): boolean {
  const known = liveCode(service, purpose, owner);
  return known?.spent === true && isRight(service, known, code);
}

function liveCode(service: Service, purpose: CodePurpose, owner: string): CodeRecord | undefined {
  const record = table(service).get(keyOf(purpose, owner));
  return record && record.expiresAt > service.now() && record.triesLeft > 0 ? record : undefined;
}

function isRight(service: Service, known: CodeRecord, typed: string): boolean {
  const matches = matchesDigest(typed.trim(), known.code);
  if (!matches) table(service).note({ ...known, triesLeft: known.triesLeft - 1 });
  return matches;
}

/** For an account that ends, or gets another address or password. */
export function forgetCodes(service: Service, { id: accountId, email }: AccountRecord): void {
  service.store.together(() => {
    table(service).removeWhere(({ id, expiresAt }) => {
      return expiresAt <= service.now() || id.endsWith(`:${accountId}`);
    });
    forgetMailboxCodes(service, email);
  });
}
