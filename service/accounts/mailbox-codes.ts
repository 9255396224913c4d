/**
 * Codes that show who reads an address's mails. Anybody who knows the address can ask for them, and the service can't
 * tell the owner from the others. So what strangers ask for or guess takes nothing from her, and doesn't fill her mailbox:
 * all codes on their way are good at the same time, and after a few of them one holds for the rest of the day.
 */
import { DAY_MS } from "../../contract/time/durations";
import { bareCode, digest, digitCode, inGroups, readableCode } from "../secrets";
import type { Service } from "../service";
import type { AccountRecord } from "./records";

interface MailboxCode {
  /** A digest of the code, with what it is for. */
  id: string;
  email: string;
  purpose: Purpose;
  expiresAt: number;
  /** A spent code is kept until it expires: the answer may be lost, and the client asks again. */
  spent: boolean;
}

type Purpose = "verify-email" | "reset-password";

const LIFETIME_MS = 15 * 60_000;
const MAILS = { times: 5, withinMs: DAY_MS };
/** Nobody guesses one of 10^17, so that wrong ones needn't be counted. */
const RESET_CODE_LENGTH = 12;
/** For the six digits that confirm an address. */
const TRIES = 5;

const table = ({ store }: Service) => store.table<MailboxCode>("mailbox-codes");
const idOf = (purpose: Purpose, email: string, code: string) =>
  digest(`${purpose}:${email}:${bareCode(code)}`);
const isBusy = ({ limits }: Service, email: string) => limits.count(`mails to ${email}`, MAILS) > 0;

export function sendResetCode(service: Service, email: string): void {
  const isLast = isBusy(service, email);
  const isThere = ({ expiresAt }: MailboxCode) => expiresAt > service.now() + LIFETIME_MS;
  if (isLast && liveCodes(service, "reset-password", email).some(isThere)) return;
  const subject = isLast
    ? 'For today this code opens your Vantro account: choose "I forgot my password" and enter it'
    : "Reset your Vantro password";
  const code = inGroups(readableCode(RESET_CODE_LENGTH));
  send(service, { purpose: "reset-password", email, code, subject, lifetime: isLast ? DAY_MS : LIFETIME_MS });
}

/** Sends six digits, or false and the last code of the day, which confirms the address as well. */
export function sendVerification(service: Service, email: string): boolean {
  if (isBusy(service, email)) {
    sendResetCode(service, email);
    return false;
  }
  const subject = "Confirm your Vantro address";
  service.store.together(() => {
    for (const { id } of service.accounts.listBy("email", email)) {
      service.accounts.update(id, { wrongCodes: 0 });
    }
    send(service, { purpose: "verify-email", email, code: digitCode(), subject, lifetime: LIFETIME_MS });
  });
  return true;
}

interface NewCode extends Pick<MailboxCode, "purpose" | "email"> {
  code: string;
  subject: string;
  lifetime: number;
}

function send(service: Service, { purpose, email, code, subject, lifetime }: NewCode): void {
  const codes = table(service);
  const now = service.now();
  service.store.together(() => {
    codes.removeWhere(({ expiresAt }) => expiresAt <= now);
    codes.put({ id: idOf(purpose, email, code), email, purpose, expiresAt: now + lifetime, spent: false });
  });
  service.mails.send({ to: email, subject, code });
}

function liveCodes(service: Service, purpose: Purpose, email: string): MailboxCode[] {
  const isLive = (code: MailboxCode) =>
    code.purpose === purpose && !code.spent && code.expiresAt > service.now();
  return table(service).listBy("email", email).filter(isLive);
}

/** Whether there is a code that this registration may still try. */
export function mayVerify(service: Service, { email, wrongCodes = 0 }: AccountRecord): boolean {
  return wrongCodes < TRIES && liveCodes(service, "verify-email", email).length > 0;
}

/**
 * Whether the digits came to the account's address. The tries belong to whoever knows the password of this registration,
 * so that nobody else uses them up. The code stays good: when the answer is lost, the client asks again with the same one.
 */
export function isVerifiedBy(service: Service, account: AccountRecord, typed: string): boolean {
  if (!mayVerify(service, account)) return false;
  const id = idOf("verify-email", account.email, typed);
  if (liveCodes(service, "verify-email", account.email).some((code) => code.id === id)) return true;
  service.accounts.note({ ...account, wrongCodes: (account.wrongCodes ?? 0) + 1 });
  return false;
}

/** The reset code that somebody has typed, as long as it holds. */
export function resetCode(service: Service, email: string, typed: string): MailboxCode | undefined {
  const code = table(service).get(idOf("reset-password", email, typed));
  return code && code.expiresAt > service.now() ? code : undefined;
}

/** The others end with it: whoever has seen them in the mailbox must not set another password later. */
export function spendResetCode(service: Service, code: MailboxCode): void {
  service.store.together(() => {
    forgetMailboxCodes(service, code.email);
    table(service).put({ ...code, spent: true });
  });
}

export function forgetMailboxCodes(service: Service, email: string): void {
  table(service).removeWhere((code) => code.email === email);
}
