/**
 * Codes that show who reads an address's mails. Anybody who knows the address can ask for them, so one that is sent takes
 * nothing from those before: all hold until they expire, and once there are a few, no other is needed.
 */
import { bareCode, digest, digitCode, inGroups, readableCode } from "../secrets";
import type { Service } from "../service";

interface MailboxCode {
  /** A digest of the code, with what it is for. */
  id: string;
  email: string;
  expiresAt: number;
  /** A spent code is kept until it expires: the answer may be lost, and the client asks again. */
  spent: boolean;
}

type Purpose = "verify-email" | "reset-password";

const LIFETIME_MS = 15 * 60_000;
/** Whoever gets no other has one that is good for five minutes more. */
const MAILS = { times: 5, withinMs: 10 * 60_000 };
/** Nobody guesses one of 10^17, so that wrong ones needn't be counted. */
const RESET_CODE_LENGTH = 12;

const table = ({ store }: Service) => store.table<MailboxCode>("mailbox-codes");
const idOf = (purpose: Purpose, email: string, code: string) =>
  digest(`${purpose}:${email}:${bareCode(code)}`);

export function sendResetCode(service: Service, email: string): void {
  const code = inGroups(readableCode(RESET_CODE_LENGTH));
  send(service, "reset-password", email, "Reset your Vantro password", code);
}

export function sendVerification(service: Service, email: string): void {
  send(service, "verify-email", email, "Confirm your Vantro address", digitCode());
}

function send(service: Service, purpose: Purpose, email: string, subject: string, code: string): void {
  if (service.limits.count(`${purpose} mails to ${email}`, MAILS) > 0) return;
  const codes = table(service);
  const now = service.now();
  service.store.together(() => {
    codes.removeWhere(({ expiresAt }) => expiresAt <= now);
    codes.put({ id: idOf(purpose, email, code), email, expiresAt: now + LIFETIME_MS, spent: false });
  });
  service.mails.send({ to: email, subject, code });
}

/** What somebody has typed, if it is one of the address's codes and still holds. */
export function mailboxCode(
  service: Service,
  purpose: Purpose,
  email: string,
  typed: string,
): MailboxCode | undefined {
  const code = table(service).get(idOf(purpose, email, typed));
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
