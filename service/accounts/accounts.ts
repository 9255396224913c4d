/** Finding accounts and describing them to their owners. */
import { newId } from "../secrets";
import type { Service } from "../service";
import type { AccountRecord } from "./records";

export function accountByEmail(service: Service, email: string): AccountRecord | undefined {
  return service.accounts.find((account) => account.email === email);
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
    name: account.name,
    createdAt: account.createdAt,
    legacyLinkedAt: null,
    selectedWorkspaceId: account.selectedWorkspaceId,
    identity: user ? { userId: user.id, username: user.username, identityKey: user.identityKey } : null,
  };
}
