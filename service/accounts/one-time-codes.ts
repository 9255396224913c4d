/**
 * Six-digit codes that travel by e-mail and work once. Each belongs to somebody whom the service knows by a session or a
 * ticket, so that nobody else uses up its tries. See `mailbox-codes.ts` for what strangers can ask for.
 */
import { DAY_MS } from "../../contract/time/durations";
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
const SENDING_LIMIT = { times: 5, withinMs: 15 * 60_000 };
/** For all sessions of an account: six digits could be guessed by whoever opens one after the other. */
const SESSIONS_LIMIT = { times: 10, withinMs: 15 * 60_000 };
/** Nobody who gives an address as their new one fills its owner's mailbox. */
const ELSEWHERE_LIMIT = { times: 10, withinMs: DAY_MS };

const table = (service: Service) => service.store.table<CodeRecord>("codes");
const keyOf = (purpose: CodePurpose, owner: string) => `${purpose}:${owner}`;

/** Requests are counted by the account or session that asks, so that nobody uses up those of somebody else. */
export function limitCodeRequests(
  { limits }: Service,
  purpose: CodePurpose,
  { id, email }: Pick<AccountRecord, "id" | "email">,
  to = email,
): void {
  limits.attempt(`code:${purpose}:${id}`, SENDING_LIMIT);
  if (to !== email) limits.attempt(`mails of ${id} to ${to}`, ELSEWHERE_LIMIT);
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
  const { id, email, password } = signedIn.account;
  const owner = codeOwner(signedIn);
  limitCodeRequests(service, purpose, { id: owner, email });
  // A new password shuts out whoever has used them up.
  service.limits.attempt(`codes for ${purpose} of ${id} under ${password}`, SESSIONS_LIMIT);
  return sendCode(service, purpose, owner, { ...mail, to: email });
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

export function hasLiveCode(service: Service, purpose: CodePurpose, owner: string): boolean {
  const record = liveCode(service, purpose, owner);
  return record !== undefined && !record.spent;
}

/** Refuses a wrong code. A right one is used up together with what it is good for, or is still good afterwards. */
export function spendCode<T>(
  service: Service,
  purpose: CodePurpose,
  owner: string,
  code: string,
  change: () => T,
): T {
  checkCode(service, purpose, owner, code);
  return service.store.together(() => {
    table(service).update(keyOf(purpose, owner), { spent: true });
    return change();
  });
}

/** Refuses a wrong one, which costs a try, with words that don't tell whether the owner has a code at all. */
export function checkCode(service: Service, purpose: CodePurpose, owner: string, code: string): void {
  if (!hasLiveCode(service, purpose, owner) || !isRight(service, purpose, owner, code)) throw wrongCode();
}

export function wrongCode(): ApiFailure {
  const message = "That code is wrong or has expired. Check it, or ask for a new one.";
  return new ApiFailure(400, "invalid_code", message);
}

/** Whether the owner has used this very code up. A wrong one costs a try here, too. */
export function wasSpent(service: Service, purpose: CodePurpose, owner: string, code: string): boolean {
  return liveCode(service, purpose, owner)?.spent === true && isRight(service, purpose, owner, code);
}

function liveCode(service: Service, purpose: CodePurpose, owner: string): CodeRecord | undefined {
  const record = table(service).get(keyOf(purpose, owner));
  return record && record.expiresAt > service.now() && record.triesLeft > 0 ? record : undefined;
}

function isRight(service: Service, purpose: CodePurpose, owner: string, typed: string): boolean {
  const record = liveCode(service, purpose, owner);
  if (!record) return false;
  const matches = matchesDigest(typed.trim(), record.code);
  if (!matches) table(service).note({ ...record, triesLeft: record.triesLeft - 1 });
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
