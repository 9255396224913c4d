/** Finding accounts and describing them to their owners. */
import { DAY_MS } from "../../contract/time/durations";
import { ApiFailure } from "../failure";
import { newId } from "../secrets";
import type { Service } from "../service";
import { appointedAccounts } from "./appointments";
import { forgetCodes } from "./one-time-codes";
import type { AccountRecord } from "./records";

export function accountByEmail(service: Service, email: string): AccountRecord | undefined {
  return service.accounts.listBy("email", email)[0];
}

/** An account that never confirmed its address doesn't hold it. */
export function isTaken(service: Service, email: string): boolean {
  return accountByEmail(service, email)?.verified === true;
}

export function checkFree(service: Service, email: string): void {
  if (!isTaken(service, email)) return;
  throw new ApiFailure(409, "email_taken", "That address already belongs to a Vantro account.");
}

/**
 * Whoever reads a mailbox for a minute can begin afresh with its owner's account. For so long its address stays, so that
 * "I forgot my password" gives the account back.
 */
export const ADDRESS_STAYS_DAYS = 7;

export function emailStaysUntil(service: Service, { beganAfreshAt = 0 }: AccountRecord): number | null {
  const until = beganAfreshAt + ADDRESS_STAYS_DAYS * DAY_MS;
  return until > service.now() ? until : null;
}

/** Recovery codes from before are the owner's, and move the account all the same. */
export function checkMayMove(service: Service, account: AccountRecord, codesFrom = service.now()): void {
  const until = emailStaysUntil(service, account);
  if (until === null || codesFrom < (account.beganAfreshAt ?? 0)) return;
  const message = `This account began afresh, so its address stays until ${new Date(until).toUTCString()}.`;
  throw new ApiFailure(409, "address_stays", message);
}

/** The address must be free, and this person's. Whoever had the old one is told, in case it wasn't them. */
export function moveAccount(service: Service, account: AccountRecord, email: string): void {
  service.store.together(() => {
    // While the address still says whom it means.
    appointedAccounts(service);
    service.accounts.removeWhere((other) => other.email === email);
    service.accounts.update(account.id, { email });
    // They went to an address that isn't the account's any more.
    forgetCodes(service, account);
  });
  tellOwner(service, account, "Your Vantro account moved to another address");
}

/** Of a new way into their account, in case it wasn't them who made it: another password doesn't close it. */
export function tellOwner(
  { mails }: Service,
  { email }: Pick<AccountRecord, "email">,
  subject: string,
): void {
  mails.send({ to: email, subject, code: null });
}

/**
 * Whether the account still has the password that it had when somebody's right to it was checked. The checks take a
 * while, and a new password ends whatever was begun under the old one.
 */
export function isUnchanged(service: Service, { id, password }: AccountRecord): boolean {
  return service.accounts.get(id)?.password === password;
}

type NewAccount = Pick<AccountRecord, "email" | "name" | "password" | "verified">;

export function addAccount(service: Service, account: NewAccount): AccountRecord {
  return service.accounts.put({
    ...account,
    id: newId("acc"),
    createdAt: service.now(),
    userId: null,
    selectedWorkspaceId: null,
    twoStep: null,
    recoveryCodes: null,
    keyBackup: null,
    identities: [],
  });
}

/**
 * An identity that nobody can have the keys of: the browser that registered it went away before it stored them. A key
 * backup or any use of a device shows that somebody has them.
 */
export function isAbandoned(service: Service, account: AccountRecord): boolean {
  return (
    account.keyBackup === null &&
    !service.devices.listBy("userId", account.userId ?? "").some(({ lastSeenAt }) => lastSeenAt !== null)
  );
}

/** The device is that of the session that asks. */
export function describeAccount(service: Service, account: AccountRecord, deviceId: string | null) {
  // Told of an abandoned identity, a browser would ask for its keys in vain instead of making another.
  const hidden = deviceId === null && isAbandoned(service, account);
  const user = account.userId === null || hidden ? undefined : service.users.get(account.userId);
  return {
    id: account.id,
    email: account.email,
    emailStaysUntil: emailStaysUntil(service, account),
    name: account.name,
    createdAt: account.createdAt,
    legacyLinkedAt: null,
    selectedWorkspaceId: account.selectedWorkspaceId,
    identity: user ? { userId: user.id, username: user.username, identityKey: user.identityKey } : null,
  };
}
