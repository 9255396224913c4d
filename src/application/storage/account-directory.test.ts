/*
 * Runs the account directory against an in-memory IndexedDB, where the list of accounts and the
 * databases it names can be made to disagree. Devices are stored in account databases directly,
 * without telling the directory, and the tests then look at which database opens, what the list
 * says and which databases are left. That covers adding, updating, forgetting and giving up, one
 * person in two databases, and an entry whose device is gone.
 */
import { IDBFactory } from "fake-indexeddb";
import { beforeEach, expect, test } from "vitest";
import { generateDeviceKeys } from "../../../contract/crypto/device-keys";
import {
  addSavedAccount,
  beginAddingAccount,
  cancelAddingAccount,
  forgetSavedAccount,
  openAccountDirectory,
  readAccountDirectory,
  refuseSecondDatabase,
  updateAccountDirectory,
} from "./account-directory";
import { completionOf, openDatabase } from "./database";
import { LocalStore } from "./local-store";

const keys = await generateDeviceKeys();
const anna = { userId: "anna", username: "anna" };
const ben = { userId: "ben", username: "ben", account: { id: "7", email: "ben@example.org" } };
const saved = (database: string, userId: string, accountId: string | null = null) => ({
  database,
  userId,
  accountId,
  username: userId,
  displayName: userId,
  avatarColor: 0,
});

beforeEach(() => {
  // A new, empty factory keeps tests apart, since they use the same database names.
  globalThis.indexedDB = new IDBFactory();
});

async function storeDevice(database: string, person: typeof anna): Promise<void> {
  // Only the account's own database is written. The directory learns of the device when it is
  // opened or told.
  const store = await LocalStore.open(database);
  await store.saveDevice({ ...person, deviceId: "d", identityKey: "", keys, linkedAt: 0, deviceName: "" });
  store.close();
}

async function databaseNames(): Promise<(string | undefined)[]> {
  return (await indexedDB.databases()).map(({ name }) => name).sort();
}

async function pendingDatabase(): Promise<string> {
  return (await beginAddingAccount()).pending?.database ?? "";
}

test("an account that the directory doesn't know yet is added and made active", async () => {
  await storeDevice("lyrax-web", ben);
  // The directory is empty, so the first database is opened; its device has no entry yet, and with
  // no active account the new entry becomes active.
  const { store, directory } = await openAccountDirectory();
  expect(store.name).toBe("lyrax-web");
  expect(directory).toEqual({
    active: "lyrax-web",
    accounts: [saved("lyrax-web", "ben", "7")],
    pending: null,
  });
  expect(await readAccountDirectory()).toEqual(directory);
});

test("a second account takes over when it is set up, and the first when it is forgotten", async () => {
  await addSavedAccount("lyrax-web", anna);
  const database = await pendingDatabase();
  expect(database).toMatch(/^lyrax-web-account-[0-9a-f-]{36}$/);
  // Asking again keeps the pending name instead of drawing another UUID.
  expect(await pendingDatabase()).toBe(database);
  expect((await openAccountDirectory()).store.name).toBe(database);

  expect(await addSavedAccount(database, ben)).toMatchObject({ active: database, pending: null });
  // An entry is replaced at its index, so the order stays, and updating an inactive account
  // doesn't make it active.
  const renamed = await addSavedAccount("lyrax-web", anna, "Anna B.", 3);
  expect(renamed.accounts.map(({ displayName }) => displayName)).toEqual(["Anna B.", "ben"]);
  expect(renamed.active).toBe(database);
  expect(await forgetSavedAccount(database)).toMatchObject({ active: "lyrax-web", accounts: [{}] });
  expect(await forgetSavedAccount("lyrax-web")).toMatchObject({ active: null, accounts: [] });
});

test("giving up an addition erases its database", async () => {
  await storeDevice(await pendingDatabase(), ben);
  await cancelAddingAccount();
  // The second call finds nothing pending and has no database to erase.
  await cancelAddingAccount();
  expect(await databaseNames()).toEqual(["vantro-accounts"]);
  expect(await readAccountDirectory()).toEqual({ active: null, accounts: [], pending: null });
});

test("nobody is added twice, and a second database that was filled all the same locks no one out", async () => {
  await storeDevice("lyrax-web", anna);
  await openAccountDirectory();
  const second = await pendingDatabase();
  const refusal = "This account is already added. Choose it from Switch account.";
  await expect(refuseSecondDatabase(second, "anna")).rejects.toThrow(refusal);
  await expect(addSavedAccount(second, anna)).rejects.toThrow(refusal);
  // The account's own database doesn't count as a second one.
  await refuseSecondDatabase("lyrax-web", "anna");

  // This is a sign-in that went past the refusal. Opening finds the same user saved elsewhere,
  // erases the pending database and starts over with the first.
  await storeDevice(second, anna);
  const { store, directory } = await openAccountDirectory();
  expect((await store.device())?.userId).toBe("anna");
  expect(directory).toEqual({ active: "lyrax-web", accounts: [saved("lyrax-web", "anna")], pending: null });
  expect(await databaseNames()).toEqual(["lyrax-web", "vantro-accounts"]);
});

test("an account that was erased before the list was told gives way to a sign-in, and locks no one out", async () => {
  await storeDevice("ben's", ben);
  await addSavedAccount("lyrax-web", anna);
  await addSavedAccount("ben's", ben);
  // The active entry has no device, so it is taken out. As another account remains, a new pending
  // database is opened rather than that account's.
  const { store, directory } = await openAccountDirectory();
  expect(await store.device()).toBeNull();
  expect(directory).toMatchObject({ active: null, accounts: [{ database: "ben's" }] });
  expect(directory.pending?.database).toBe(store.name);

  // The same user now has two databases. `active` is null, so the listed one becomes active, and
  // the pending one is erased.
  await storeDevice(store.name, ben);
  expect((await openAccountDirectory()).store.name).toBe("ben's");
});

test("a change that fails writes nothing", async () => {
  const change = updateAccountDirectory((directory) => {
    // The record is changed before the throw, but `put` comes after `change` and isn't reached.
    directory.active = "half";
    throw new Error("refused");
  });
  await expect(change).rejects.toThrow("refused");
  expect((await readAccountDirectory()).active).toBeNull();
});

// A string reads as an empty directory. In the second row the account with nothing but `database`
// is dropped, and a `database` of 3 turns `pending` into null.
test.each([
  ["not a directory", { active: null, accounts: [], pending: null }],
  [
    { active: "a", accounts: [saved("a", "anna"), { database: "b" }], pending: { database: 3 } },
    { active: "a", accounts: [saved("a", "anna")], pending: null },
  ],
])("what is damaged is left out and the rest stays", async (stored, read) => {
  // The raw value goes straight under the directory's key, so that reading it is what has to cope
  // with the damage.
  const database = await openDatabase("vantro-accounts", 1, (created) => created.createObjectStore("kv"));
  const transaction = database.transaction("kv", "readwrite");
  transaction.objectStore("kv").put(stored, "directory");
  await completionOf(transaction);
  expect(await readAccountDirectory()).toEqual(read);
});
