/** Which accounts this device holds, in which databases, which of them is open and which is being added. */
import * as v from "valibot";
import { isJsonObject, lenient, orNull, record } from "../../../contract/reading/record";
import { type DeviceRecord, UnreadableDeviceError } from "../account/keys/device-record";
import { ReadableError } from "../readable-error";
import { answerOf, completionOf, openDatabase } from "./database";
import { FIRST_DATABASE, LocalStore } from "./local-store";

export const SavedAccount = record({
  database: v.string(),
  userId: v.string(),
  /** Null for a device that signs in with its key alone. */
  accountId: v.nullable(v.string()),
  username: v.string(),
  displayName: v.string(),
  /** An index into the avatar palette. */
  avatarColor: v.number(),
});
export type SavedAccount = v.InferOutput<typeof SavedAccount>;

/** A damaged account is left out, and the others stay. */
const savedAccounts = v.pipe(
  v.array(v.unknown()),
  v.transform((accounts) => accounts.filter((account) => v.is(SavedAccount, account))),
);

const AccountDirectory = record({
  /** A database, like the two names of `pending`. */
  active: lenient<string | null>(v.string(), null),
  accounts: lenient(savedAccounts, () => []),
  /** The account being added, and the one to go back to. */
  pending: lenient(v.nullable(record({ database: v.string(), returnTo: orNull(v.string()) })), null),
});
export type AccountDirectory = v.InferOutput<typeof AccountDirectory>;

export function readAccountDirectory(): Promise<AccountDirectory> {
  return withDirectory("readonly", readDirectory);
}

/** `change` works on the record in place; when it throws, nothing is written. */
export function updateAccountDirectory(
  change: (directory: AccountDirectory) => void,
): Promise<AccountDirectory> {
  return withDirectory("readwrite", async (kv) => {
    const directory = await readDirectory(kv);
    change(directory);
    kv.put(directory, "directory");
    return directory;
  });
}

async function readDirectory(kv: IDBObjectStore): Promise<AccountDirectory> {
  const stored: unknown = await answerOf(kv.get("directory"));
  return v.parse(AccountDirectory, isJsonObject(stored) ? stored : {});
}

async function withDirectory<Answer>(
  mode: IDBTransactionMode,
  use: (kv: IDBObjectStore) => Promise<Answer>,
): Promise<Answer> {
  const database = await openDatabase("vantro-accounts", 1, (created) => created.createObjectStore("kv"));
  try {
    const transaction = database.transaction("kv", mode);
    const [answer] = await Promise.all([use(transaction.objectStore("kv")), completionOf(transaction)]);
    return answer;
  } finally {
    database.close();
  }
}

/** Opens the account being added, else the active one. */
export async function openAccountDirectory(): Promise<{ store: LocalStore; directory: AccountDirectory }> {
  const directory = await readAccountDirectory();
  const { active, pending, accounts } = directory;
  const store = await LocalStore.open(pending?.database ?? active ?? FIRST_DATABASE);
  const device = await store.device().catch((error) => {
    store.close();
    throw error;
  });
  const isSaved = accounts.some(({ database }) => database === store.name);
  if (isSaved === (device !== null)) return { store, directory };
  if (!device) {
    // The page went after the account was erased and before the list was told. The others are still there.
    store.close();
    await forgetEndedAccount(store.name);
    return openAccountDirectory();
  }
  const known = savedElsewhere(directory, store.name, device.userId);
  if (pending && known) {
    // Someone signed in once more to an account that is here already. Only its first database counts, and this one
    // must not keep all accounts from opening.
    store.close();
    await updateAccountDirectory((changed) => {
      changed.active ??= known.database;
    });
    await cancelAddingAccount();
    return openAccountDirectory();
  }
  return { store, directory: await addSavedAccount(store.name, device) };
}

/**
 * Fails when this person has another database here that works. To be asked before anything of a new account is stored,
 * because `addSavedAccount` refuses it only afterwards.
 */
export async function refuseSecondDatabase(database: string, userId: string): Promise<void> {
  const other = savedElsewhere(await readAccountDirectory(), database, userId);
  if (!other) return;
  if (await hasUsableDevice(other.database)) throw alreadyAdded();
  // The new database takes its place in the list. What the old one holds stays, for a version that can read it.
  await forgetSavedAccount(other.database);
}

async function hasUsableDevice(database: string): Promise<boolean> {
  const store = await LocalStore.open(database);
  try {
    return (await store.device()) !== null;
  } catch (error) {
    if (error instanceof UnreadableDeviceError) return false;
    throw error;
  } finally {
    store.close();
  }
}

/** Adds an account or brings its entry up to date. */
export function addSavedAccount(
  database: string,
  { userId, username, account }: Pick<DeviceRecord, "userId" | "username" | "account">,
  displayName = username,
  avatarColor = 0,
): Promise<AccountDirectory> {
  const saved = { database, userId, accountId: account?.id ?? null, username, displayName, avatarColor };
  return updateAccountDirectory((directory) => {
    if (savedElsewhere(directory, database, userId)) throw alreadyAdded();
    const index = directory.accounts.findIndex((other) => other.database === database);
    if (index < 0) directory.accounts.push(saved);
    else directory.accounts[index] = saved;
    if (directory.pending?.database === database || directory.active === null) {
      directory.active = database;
      directory.pending = null;
    }
  });
}

function alreadyAdded(): Error {
  return new ReadableError("This account is already added. Choose it from Switch account.");
}

function savedElsewhere({ accounts }: AccountDirectory, database: string, userId: string) {
  return accounts.find((account) => account.userId === userId && account.database !== database);
}

/** The next start opens an empty database to sign in to, unless one is waiting already. */
export function beginAddingAccount(): Promise<AccountDirectory> {
  return updateAccountDirectory(makeRoom);
}

function makeRoom(directory: AccountDirectory): void {
  directory.pending ??= {
    database: `${FIRST_DATABASE}-account-${crypto.randomUUID()}`,
    returnTo: directory.active,
  };
}

export async function cancelAddingAccount(): Promise<void> {
  const { pending } = await readAccountDirectory();
  await updateAccountDirectory((directory) => {
    directory.pending = null;
  });
  if (pending) await LocalStore.erase(null, pending.database);
}

/** Leaves the account's database alone. The next start opens another account. */
export function forgetSavedAccount(database: string): Promise<AccountDirectory> {
  return updateAccountDirectory((directory) => {
    if (directory.active === database) {
      directory.active = directory.accounts.find((other) => other.database !== database)?.database ?? null;
    }
    takeOut(directory, database);
  });
}

/**
 * For an account that nobody has signed out here. The next start leads to the sign-in: whoever goes on in another account
 * has to choose it, or would write in its name without a word.
 */
export function forgetEndedAccount(database: string): Promise<AccountDirectory> {
  return updateAccountDirectory((directory) => {
    if (directory.active === database) directory.active = null;
    takeOut(directory, database);
    if (directory.active === null && directory.accounts.length > 0) makeRoom(directory);
  });
}

function takeOut(directory: AccountDirectory, database: string): void {
  directory.accounts = directory.accounts.filter((account) => account.database !== database);
  if (directory.pending?.database === database) directory.pending = null;
}
