/** The accounts that stay signed in on this browser, each in a database of its own. */
import {
  type AccountDirectory,
  addSavedAccount,
  forgetSavedAccount,
  readAccountDirectory,
  refuseSecondDatabase,
  updateAccountDirectory,
} from "../storage/account-directory";
import { LocalStore } from "../storage/local-store";
import type { DeviceRecord } from "./device-record";

/**
 * Keeps a device that has just been set up. When it fails, the same call can be made again: nothing of the device is
 * lost as long as its record is in memory.
 */
export async function saveNewDevice(
  store: LocalStore,
  device: DeviceRecord,
  displayName?: string,
): Promise<AccountDirectory> {
  // First of all: a stored device that the directory refuses would meet the same refusal at every start.
  await refuseSecondDatabase(store.name, device.userId);
  await store.saveDevice(device);
  return addSavedAccount(store.name, device, displayName);
}

/** The next start of the page opens this account. */
export async function activateSavedAccount(database: string): Promise<void> {
  const { accounts, pending } = await readAccountDirectory();
  const account = accounts.find((saved) => saved.database === database);
  if (!account) throw notSaved();
  if ((await userOf(database)) !== account.userId) {
    await forgetSavedAccount(database);
    throw new Error("This account was removed from this browser. Add it again to sign in.");
  }
  await updateAccountDirectory((directory) => {
    if (!directory.accounts.some((saved) => saved.database === database)) throw notSaved();
    directory.active = database;
    directory.pending = null;
  });
  // The account that was being added is given up.
  if (pending && pending.database !== database) await LocalStore.erase(null, pending.database);
}

function notSaved(): Error {
  return new Error("That account is no longer saved on this browser.");
}

async function userOf(database: string): Promise<string | null> {
  const store = await LocalStore.open(database);
  try {
    return (await store.device())?.userId ?? null;
  } finally {
    store.close();
  }
}
