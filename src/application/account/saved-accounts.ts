/** The accounts that stay signed in on this browser, each in a database of its own. */
import type { SessionGrant } from "../../../contract/accounts/account-records";
import { ReadableError } from "../readable-error";
import {
  type AccountDirectory,
  addSavedAccount,
  forgetSavedAccount,
  readAccountDirectory,
  refuseSecondDatabase,
  updateAccountDirectory,
} from "../storage/account-directory";
import { LocalStore } from "../storage/local-store";
import type { DeviceRecord } from "./keys/device-record";
import { TokenVault, tokensFromSession } from "./token-vault";

/**
 * Keeps a device that has just been set up, with its session. When it fails, the same call can be made again: nothing
 * is lost as long as the caller has the record.
 */
export async function saveNewDevice(
  store: LocalStore,
  device: DeviceRecord,
  grant: SessionGrant,
): Promise<AccountDirectory> {
  // First of all: a stored device that the directory refuses would meet the same refusal at every start.
  await refuseSecondDatabase(store.name, device.userId);
  // Before the session, which can be renewed with a password. The keys can't.
  await store.saveDevice(device);
  await new TokenVault(store).save(tokensFromSession(grant));
  return addSavedAccount(store.name, device, grant.account.name);
}

/** The next start of the page opens this account. */
export async function activateSavedAccount(database: string): Promise<void> {
  const { accounts, pending } = await readAccountDirectory();
  const account = accounts.find((saved) => saved.database === database);
  if (!account) throw notSaved();
  if ((await userOf(database)) !== account.userId) {
    await forgetSavedAccount(database);
    throw new ReadableError("This account was removed from this computer. Add it again to sign in.");
  }
  await updateAccountDirectory((directory) => {
    if (!directory.accounts.some((saved) => saved.database === database)) throw notSaved();
    directory.active = database;
    directory.pending = null;
  });
  // The account that was being added is given up.
  if (pending && pending.database !== database) await LocalStore.erase(null, pending.database);
}

/** Takes an account's data off this computer. Its place in the list stays until the caller gives that up. */
export async function eraseAccount(store: LocalStore): Promise<void> {
  // The names go first, so that the deletion takes their traces along. Without them it goes on all the same.
  await updateAccountDirectory(({ accounts }) => {
    const account = accounts.find(({ database }) => database === store.name);
    if (account) Object.assign(account, { username: "", displayName: "" });
  }).catch(() => {});
  await LocalStore.erase(store);
}

function notSaved(): Error {
  return new ReadableError("That account is no longer saved on this computer.");
}

async function userOf(database: string): Promise<string | null> {
  const store = await LocalStore.open(database);
  try {
    return (await store.device())?.userId ?? null;
  } finally {
    store.close();
  }
}
