// @vitest-environment node
import "fake-indexeddb/auto";
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { newPerson, signIn } from "../../../service/testing/people";
import { startTestService, type TestService } from "../../../service/testing/running";
import { secondDevice } from "../../../service/testing/talk";
import { me } from "../api/account-api";
import { logout } from "../api/account-sign-in-api";
import { ApiClient } from "../api/api";
import { signInWithDeviceProof } from "../api/device-proof";
import { listAccountDevices } from "../api/devices-api";
import { LocalStore } from "../storage/local-store";
import { AccountSession } from "./account-session";
import { deleteAccountAndErase, signOutDevice } from "./sign-out";
import { TokenVault } from "./token-vault";

let service: TestService;

beforeAll(async () => {
  // Node has no `window`. With an empty object, reading a property of it gives undefined instead
  // of throwing a ReferenceError.
  vi.stubGlobal("window", {});
  service = await startTestService();
});
afterAll(() => service.end());

/** An account that is signed in on this browser, with what its engine shows to the sign-out. */
async function signedIn(name: string) {
  const person = await newPerson(service, name);
  const device = { ...person, linkedAt: 0, deviceName: "Laptop", account: { id: "1", email: person.email } };
  // The database bears the person's name, and `isErased` looks for it by that name, so each test
  // takes a name of its own.
  const store = await LocalStore.open(name);
  const session = new AccountSession(service.origin, new TokenVault(store), vi.fn());
  await session.adopt(await signInWithDeviceProof(service.origin, device, person.password));
  const api = new ApiClient(service.origin, session);
  // Just these three are mocks. The session, the store and the API client are real, so a sign-out
  // reaches the test service and IndexedDB.
  const own = { handOver: vi.fn(async () => {}), setSigningOut: vi.fn(), stop: vi.fn() };
  return { person, engine: { api, device, store, session, ...own } };
}

/**
 * The database itself has to be gone. One that was merely emptied would still be listed.
 */
const isErased = async (name: string) => !(await indexedDB.databases()).some((found) => found.name === name);

test("signing out removes the device at the service and everything here", async () => {
  const { person, engine } = await signedIn("Olga");
  await signOutDevice(engine);
  expect(engine.stop).toHaveBeenCalledOnce();
  // After a success the flag stays set; it is taken back only when signing out fails.
  expect(engine.setSigningOut.mock.calls).toEqual([[true]]);
  expect([engine.session.token(), await isErased("Olga")]).toEqual([null, true]);
  // The first device has no token left, so a second device of the same person reads the list. The
  // removed one is still listed there, with the time of its revocation.
  const { token } = await secondDevice(service, person);
  const credentials = { token: () => token, reauthenticate: async () => false };
  const devices = await listAccountDevices({ api: new ApiClient(service.origin, credentials) });
  expect(devices.find(({ id }) => id === person.deviceId)?.revokedAt).toEqual(expect.any(Number));
});

test("without the service's word everything stays, unless the user insists", async () => {
  const { engine } = await signedIn("Otis");
  const path = `/v1/devices/${engine.device.deviceId}`;
  const refusal = { status: 503, code: "busy", message: "Come back later." };
  // The first refusal meets the unforced attempt, the second the forced one further down, which
  // goes on in spite of it.
  service.trouble({ kind: "refuse", path, ...refusal, times: 2 });
  await expect(signOutDevice(engine)).rejects.toMatchObject({
    name: "SignOutUnconfirmedError",
    message: "Come back later.",
  });
  expect(engine.setSigningOut.mock.calls).toEqual([[true], [false]]);
  expect(engine.stop).not.toHaveBeenCalled();
  // This would reject if the failed attempt had cost the session.
  await me(engine);

  await signOutDevice(engine, true);
  expect(await isErased("Otis")).toBe(true);
});

test("a service that has stopped answering keeps nobody here", async () => {
  const { engine } = await signedIn("Oona");
  // The limit of `signOutDevice` hangs on `setTimeout`, so that alone is faked.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  // This promise never settles, which leaves the race in `signOutDevice` to its time limit.
  const ask = vi.spyOn(globalThis, "fetch").mockReturnValue(new Promise(() => {}));
  onTestFinished(() => ask.mockRestore());
  // The expectation is attached before the clock moves, so the rejection has a handler by the time
  // it comes.
  const unconfirmed = expect(signOutDevice(engine)).rejects.toThrow("Couldn't reach the server");
  await vi.advanceTimersByTimeAsync(15_000);
  await unconfirmed;
  const leaving = signOutDevice(engine, true);
  await vi.advanceTimersByTimeAsync(15_000);
  // The limit has passed for the forced attempt too. What remains is erasing, and that runs with
  // real timers again.
  vi.useRealTimers();
  await leaving;
  expect(await isErased("Oona")).toBe(true);
});

test("a refusal of an expired token is no word on the device while the session can't be renewed", async () => {
  const { engine } = await signedIn("Oskar");
  await service.pass(16 * 60_000);
  // The removal is refused because the token has expired, and the refusal here keeps it from being
  // renewed. The session can still be restored later, so `isUnknownToService` returns false and
  // nothing is erased.
  service.trouble({ kind: "refuse", path: "/v2/auth/refresh", status: 503, code: "busy" });
  await expect(signOutDevice(engine)).rejects.toMatchObject({ name: "SignOutUnconfirmedError" });
  expect(await isErased("Oskar")).toBe(false);

  // The trouble is used up, so the same call can now renew the token and get its confirmation.
  await signOutDevice(engine);
  expect(await isErased("Oskar")).toBe(true);
});

test("when the session has ended already, signing out goes on as usual", async () => {
  const { engine } = await signedIn("Orla");
  // This ends the session at the service before the sign-out starts. A 401 counts as the service's
  // word on the device once there is no session left to restore, so no force is needed.
  await logout(engine);
  await signOutDevice(engine);
  expect(await isErased("Orla")).toBe(true);
});

test("deleting the account takes the right password, and then nothing stays here", async () => {
  const { person, engine } = await signedIn("Odin");
  await expect(deleteAccountAndErase(engine, "not the password", person.email)).rejects.toMatchObject({
    code: "invalid_credentials",
  });
  // The wrong password was refused before `stop` and before any erasing.
  expect([engine.stop.mock.calls.length, await isErased("Odin")]).toEqual([0, false]);
  // The leading space and the capitals have to be removed by `normalizeEmail` for the service to
  // accept the address.
  await deleteAccountAndErase(engine, person.password, ` ${person.email.toUpperCase()}`);
  expect(await isErased("Odin")).toBe(true);
  // The right password is refused as well now, so the account is gone at the service and not just
  // in this browser.
  expect((await signIn(service, person)).status).toBe(401);
});
