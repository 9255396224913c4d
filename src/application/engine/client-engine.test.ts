/*
 * Runs a real client engine against the test service and follows its phase when the session, the
 * account or the device ends underneath it. `setUp` gives each test a device with its own store
 * and an engine that isn't started yet. The tests then start it with the grant, change something
 * at the service behind its back, and let `refreshAll` or a new start run into the change. The
 * other cases cover signing in again, stopping halfway and a broken snapshot.
 */
import { IDBFactory } from "fake-indexeddb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DAY_MS } from "../../../contract/time/durations";
import { request } from "../../../service/testing/client";
import { AREAS } from "../../shell/areas";
import { newDeviceHere } from "../account/testing/new-device";
import { servePage } from "../account/testing/served-page";
import { LocalStore } from "../storage/local-store";
import { ClientEngine } from "./client-engine";
import { refreshAll } from "./connection/refresh";

const page = servePage();

// A new factory for each test leaves no database behind for the next, and it has to be in place
// before `setUp` opens the store.
beforeEach(() => void vi.stubGlobal("indexedDB", new IDBFactory()));
afterEach(() => vi.restoreAllMocks());

/**
 * The device is saved before the engine exists, so that a later engine can open from the same
 * store. Starting is left to the caller, who may want to prepare something first.
 */
async function setUp(name: string) {
  const { person, device, grant } = await newDeviceHere(page.service, name);
  const store = await LocalStore.open(name);
  await store.saveDevice(device);
  return { person, grant, store, engine: new ClientEngine(device, store, "", AREAS) };
}

const phaseOf = ({ state }: ClientEngine) => [state.get().phase, state.get().phaseReason];

test("a session that ends while the app is open continues with the password, also at a new address", async () => {
  const { person, grant, store, engine } = await setUp("Ada");
  await engine.start(grant);
  await refreshAll(engine);
  expect(engine.state.get()).toMatchObject({ phase: "ready", synced: true, me: { displayName: "Ada" } });

  // The session is ended directly at the service, so the engine doesn't learn of it until its next
  // request.
  await request(page.service.origin, "POST /v2/auth/logout", {}, grant.accessToken);
  await refreshAll(engine);
  expect(phaseOf(engine)).toEqual(["reauth", "session_ended"]);
  await expect(engine.signInAgain("not the password")).rejects.toMatchObject({ code: "invalid_credentials" });
  expect(phaseOf(engine)).toEqual(["reauth", "session_ended"]);

  // Changes both the address and the password at the service, so the sign-in below has to use the
  // new ones. The engine still knows the old address.
  await moveAccount(person.token, person.password, person.email, "ada@elsewhere.test");
  await engine.signInAgain("the longest walk", "ada@elsewhere.test");
  expect(phaseOf(engine)).toEqual(["ready", null]);
  expect((await store.device())?.account?.email).toBe("ada@elsewhere.test");
  engine.stop();
});

/**
 * The order is fixed: the password gives the recovery codes, one of them gives a ticket, and the
 * ticket needs the mailed code. That code is the newest mail, so it can't be read before the
 * recovery has started.
 */
async function moveAccount(token: string, password: string, email: string, newEmail: string) {
  const call = async (path: string, body: object) =>
    (await request(page.service.origin, `POST ${path}`, body, token)).body;
  const { codes } = await call("/v2/account/recovery-codes", { password });
  const { ticket } = await call("/v2/auth/recover/start", { email, code: codes[0], newEmail });
  const code = page.service.mails.at(-1)?.code;
  await call("/v2/auth/recover/complete", { ticket, code, newPassword: "the longest walk" });
}

test("an account that has ended stays so, whatever its screens still ask for", async () => {
  const { person, grant, engine } = await setUp("Abe");
  await engine.start(grant);
  await refreshAll(engine);
  const { email: confirmEmail, password } = person;
  const route = "DELETE /v2/account";
  await request(page.service.origin, route, { confirmEmail, password }, grant.accessToken);
  // The second round makes sure that asking again doesn't replace the final phase or its reason.
  for (const _ of ["the first to ask", "another"]) {
    await refreshAll(engine);
    expect(phaseOf(engine)).toEqual(["revoked", "account_disabled"]);
  }
});

test.each([
  ["asks for something", async () => {}, (engine: ClientEngine) => refreshAll(engine)],
  [
    "is opened after a quarter of a year",
    () => page.service.pass(90 * DAY_MS),
    async ({ device, store }: ClientEngine) => {
      // A second engine on the same device and store, started without a grant, stands for the app
      // being opened again and has to manage with what was saved.
      const next = new ClientEngine(device, store, "", AREAS);
      await next.start();
      return next;
    },
  ],
])("a browser that was removed from its account hears of it when it %s", async (road, wait, meet) => {
  // The length of the road keeps the two cases apart, as "Gil18" and "Gil35".
  const { person, grant, engine } = await setUp(`Gil${road.length}`);
  await engine.start(grant);
  await refreshAll(engine);
  const route = `DELETE /v1/devices/${engine.device.deviceId}`;
  expect((await request(page.service.origin, route, null, person.token)).status).toBe(200);
  await wait();
  // The first case returns nothing and goes on with its engine, the second returns the engine that
  // was opened later.
  const open = (await meet(engine)) ?? engine;
  await vi.waitFor(() => expect(phaseOf(open)).toEqual(["revoked", "device_revoked"]));
});

test("only the account and the device that it belongs to continue a session through a provider", async () => {
  const { grant, engine } = await setUp("Bea");
  const { grant: stranger } = await setUp("Ben");
  await engine.start(grant);
  const refusal = "Sign in with the Vantro account that owns this computer's messages.";
  await expect(engine.signInAgainWithProvider(stranger)).rejects.toThrow(refusal);
  // The same person, but not from this device.
  await expect(engine.signInAgainWithProvider(grant)).rejects.toThrow(refusal);
  engine.stop();
});

test("an engine that was stopped while somebody signed in again stays quiet", async () => {
  const { person, grant, engine } = await setUp("Cleo");
  await engine.start(grant);
  await refreshAll(engine); // the one of the start, which must not be under way any more
  await request(page.service.origin, "POST /v2/auth/logout", {}, grant.accessToken);
  await refreshAll(engine);
  // Not awaited, so that `stop` comes while the sign-in is still under way. The password is right,
  // yet the phase has to stay "reauth".
  const signingIn = engine.signInAgain(person.password);
  engine.stop();
  await signingIn;
  // Watched from here on, so that the requests of the sign-in itself don't count.
  const requests = vi.spyOn(globalThis, "fetch");
  window.dispatchEvent(new Event("online"));
  expect([phaseOf(engine)[0], requests.mock.calls.length]).toEqual(["reauth", 0]);
});

test("a snapshot that can't be drawn doesn't keep the account from opening", async () => {
  const { engine, grant } = await setUp("Dora");
  // Replaced before the start, which is when the snapshot is read. The cast lets a value through
  // that the types forbid.
  vi.spyOn(engine.snapshots, "restore").mockResolvedValue({ messages: null } as never);
  await engine.start(grant);
  expect(engine.state.get()).toMatchObject({ phase: "ready", me: { username: "dora" } });
  engine.stop();
});
