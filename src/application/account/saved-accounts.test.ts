// @vitest-environment node
import "fake-indexeddb/auto";
import { IDBFactory } from "fake-indexeddb";
import { beforeEach, expect, test, vi } from "vitest";
import type { SessionGrant } from "../../../contract/accounts/account-records";
import { generateDeviceKeys } from "../../../contract/crypto/device-keys";
import { readAccountDirectory } from "../storage/account-directory";
import { LocalStore } from "../storage/local-store";
import type { DeviceRecord } from "./keys/device-record";
import { activateSavedAccount, saveNewDevice } from "./saved-accounts";

/**
 * Generated once and shared by the people in all tests, which don't compare keys.
 */
const keys = await generateDeviceKeys();

beforeEach(() => {
  // A new factory is an empty set of databases, so no account or directory is carried over between
  // tests.
  vi.stubGlobal("indexedDB", new IDBFactory());
  // Node has no window. Setting an empty one before each test also removes the vantroDesktop that
  // one of them stubs.
  vi.stubGlobal("window", {});
});

/** Somebody who has signed in and set this browser up. */
function setUp(name: string): [DeviceRecord, SessionGrant] {
  // The device and the grant are built from the same identity and account, so they always agree
  // about who this is.
  const identity = { userId: name, username: name, identityKey: "" };
  const account = { id: `${name}-account`, email: `${name}@example.test` };
  const device = { ...identity, account, deviceId: `${name}-device`, keys, linkedAt: 0, deviceName: "" };
  const grant = {
    accessToken: "access",
    accessTokenExpiresAt: 1,
    refreshToken: "refresh",
    refreshTokenExpiresAt: 2,
    session: { id: "session", deviceId: null, createdAt: 0 },
    account: {
      ...account,
      name: name.toUpperCase(),
      createdAt: 0,
      legacyLinkedAt: null,
      selectedWorkspaceId: null,
      identity,
    },
  };
  return [device, grant];
}

/**
 * The database is named after the person, so in these tests the directory's database and userId
 * are the same text.
 */
async function save(name: string): Promise<LocalStore> {
  const store = await LocalStore.open(name);
  await saveNewDevice(store, ...setUp(name));
  return store;
}

test("a person who is here already is refused before their device is stored", async () => {
  await save("ada");
  // A different database for the same user is what the directory refuses.
  const second = await LocalStore.open("second");
  await expect(saveNewDevice(second, ...setUp("ada"))).rejects.toThrow(
    "This account is already added. Choose it from Switch account.",
  );
  // Null shows that the check ran before saveDevice. A device stored first would stay behind in a
  // database that the directory doesn't list.
  expect(await second.device()).toBeNull();
  expect((await readAccountDirectory()).accounts).toHaveLength(1);
});

test("a new device whose session can't be sealed is kept, and saved again", async () => {
  const store = await LocalStore.open("ada");
  // The first attempt to seal fails, which stops saveNewDevice after the device is stored and
  // before the account is listed.
  const sealSession = vi.fn().mockRejectedValueOnce(new Error("OS secure storage is unavailable."));
  vi.stubGlobal("window", { vantroDesktop: { sealSession } });
  await expect(saveNewDevice(store, ...setUp("ada"))).rejects.toThrow("OS secure storage is unavailable.");
  // The device is written ahead of the session because its keys can't be had again, while a
  // session can be renewed with a password.
  expect((await store.device())?.deviceId).toBe("ada-device");

  sealSession.mockResolvedValue("sealed");
  // The same call again, with the same database name, so the directory has no second database to
  // refuse and the save runs to its end.
  const { accounts, active } = await saveNewDevice(store, ...setUp("ada"));
  expect(active).toBe("ada");
  expect(accounts).toMatchObject([{ userId: "ada", displayName: "ADA", accountId: "ada-account" }]);
  expect(await store.getValue("desktopSealedTokens")).toBe("sealed");
});

test("an account whose database lost its device is taken off the list", async () => {
  await save("ada");
  const store = await save("bo");
  // The directory still lists bo, but the database no longer says whose it is.
  // activateSavedAccount finds null where it expects the userId, forgets the entry and says so.
  await store.deleteValue("device");
  await expect(activateSavedAccount("bo")).rejects.toThrow(
    "This account was removed from this computer. Add it again to sign in.",
  );
  expect((await readAccountDirectory()).accounts).toMatchObject([{ database: "ada" }]);
  // The second try stops earlier, at the search through the list, and so gives the other sentence.
  await expect(activateSavedAccount("bo")).rejects.toThrow(
    "That account is no longer saved on this computer.",
  );
});
