// @vitest-environment node
import "fake-indexeddb/auto";
import { IDBFactory } from "fake-indexeddb";
import { beforeEach, expect, test, vi } from "vitest";
import { generateDeviceKeys } from "../../../contract/crypto/device-keys";
import { beginBusy } from "../busy";
import type { OutboxRecord } from "../engine/messages/outbox-record";
import { INITIAL_APP_STATE } from "../state/app-state";
import { AppStateStore } from "../state/app-state-store";
import { addSavedAccount, beginAddingAccount, readAccountDirectory } from "../storage/account-directory";
import { LocalStore } from "../storage/local-store";
import { AccountSession } from "./account-session";
import { blocksAccountSwitch, switchSavedAccount } from "./switch-account";
import { TokenVault } from "./token-vault";

const keys = await generateDeviceKeys();
const replace = vi.fn();

// switchAway waits for exactly one call of replace, so calls left over from an earlier test have
// to be cleared. The new IDBFactory drops every database, and the account directory with them.
beforeEach(() => {
  vi.stubGlobal("indexedDB", new IDBFactory());
  vi.stubGlobal("window", {});
  vi.stubGlobal("location", { replace });
  replace.mockClear();
});

/**
 * One name serves as database, user and device id, so a test can pass "bo" to the switch and look
 * for "bo" in the directory.
 */
async function save(name: string): Promise<LocalStore> {
  const store = await LocalStore.open(name);
  const device = { userId: name, username: name, deviceId: name, identityKey: "" };
  await store.saveDevice({ ...device, keys, linkedAt: 0, deviceName: "" });
  await addSavedAccount(name, device);
  return store;
}

/** The switch itself never ends: the page goes. */
async function switchAway(...request: Parameters<typeof switchSavedAccount>): Promise<void> {
  // Awaiting the promise would hang after a successful switch. The call to location.replace shows
  // instead that the switch got to its end.
  void switchSavedAccount(...request);
  await vi.waitFor(() => expect(replace).toHaveBeenCalledOnce());
}

/** The running account, as its engine shows itself to the switch. */
function running(store: LocalStore) {
  // A real AccountSession, because the switch suspends and resumes only what passes its instanceof
  // check.
  const session = new AccountSession("", new TokenVault(store), vi.fn());
  return { state: new AppStateStore(), store, session, snapshots: { flush: vi.fn() }, stop: vi.fn() };
}

test("switching opens the other account and gives up the one that was being added", async () => {
  const engine = running(await save("ada"));
  await save("bo");
  const { pending } = await beginAddingAccount();
  // Opening creates the pending database, so that there is something to delete. It is closed again
  // because an open connection can hold up a deletion.
  (await LocalStore.open(pending?.database)).close();

  // The running account's own database makes the switch return at once, so this call can be
  // awaited.
  await switchSavedAccount(engine, "ada");
  expect(replace).not.toHaveBeenCalled();
  await switchAway(engine, "bo", "/dms");
  expect(replace.mock.calls).toEqual([["/dms"]]);
  // One call each: the request for "ada" before it touched neither.
  expect([engine.snapshots.flush, engine.stop].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
  expect(await readAccountDirectory()).toMatchObject({ active: "bo", pending: null });
  expect((await indexedDB.databases()).map(({ name }) => name)).not.toContain(pending?.database);
  // The switch resumes the session only when it fails, so after this success it stays suspended.
  expect(await engine.session.reauthenticate()).toBe(false);
});

test("adding an account remembers the one to go back to, also on a full disk", async () => {
  const store = await save("ada");
  // Erasing comes after the directory has changed, so its failure is swallowed and the page still
  // goes.
  vi.spyOn(store, "deleteValue").mockRejectedValue(new Error("The disk is full."));
  await switchAway(running(store), null);
  expect(replace.mock.calls).toEqual([["/"]]);
  expect(await readAccountDirectory()).toMatchObject({ active: "ada", pending: { returnTo: "ada" } });
});

test("nothing switches during a call or a transfer, or while messages wait", async () => {
  const engine = running(await save("ada"));
  await save("bo");
  const WAIT = "Wait for your pending messages, changes and uploads to finish before switching accounts.";
  // The call is checked first, so its message would hide the other refusals until the state is
  // reset below.
  engine.state.update((state) => ({ ...state, call: { ...state.call, phase: "connected" } }));
  await expect(switchSavedAccount(engine, "bo")).rejects.toThrow(
    "Leave your call before switching accounts.",
  );
  engine.state.update(() => INITIAL_APP_STATE);

  // The busy mark is held outside the engine. Unless released, it would also refuse the last
  // switch of this test.
  const release = beginBusy();
  await expect(switchSavedAccount(engine, "bo")).rejects.toThrow(WAIT);
  release();
  await engine.store.putOutbox(waiting("message", "{}"));
  await expect(switchSavedAccount(engine, "bo")).rejects.toThrow(WAIT);
  // Both records have messageId "1", so this one takes the place of the message. Were both kept,
  // the message would still block the switch.
  await engine.store.putOutbox(waiting("control", '{"type":"read"}'));
  await switchAway(engine, "bo");
});

test("a switch that fails leaves the session running", async () => {
  const engine = running(await save("ada"));
  const resume = vi.spyOn(engine.session, "resume");
  // An unknown database fails only after the session was suspended, so the catch has to resume it
  // before the error goes on. The engine is stopped after that block, which this switch never
  // reaches.
  await expect(switchSavedAccount(engine, "gone")).rejects.toThrow("no longer saved");
  expect(resume).toHaveBeenCalledOnce();
  expect(engine.stop).not.toHaveBeenCalled();
});

function waiting(cls: OutboxRecord["cls"], payloadJson: string): OutboxRecord {
  return {
    messageId: "1",
    conversationId: "2",
    cls,
    payloadJson,
    createdAt: 0,
    attempts: 0,
    nextAttemptAt: 0,
    lastError: null,
    visible: true,
    held: false,
  };
}

// A message blocks even with a read payload, because cls is looked at first. A control record
// blocks unless its payload parses as a read mark: "{" isn't valid JSON and so blocks, while the
// additional upTo does no harm.
test.each([
  ["message", '{"type":"read"}', true],
  ["control", '{"type":"edit"}', true],
  ["control", "{", true],
  ["control", '{"type":"read","upTo":1}', false],
] as const)("%s %s blocks the switch: %s", (cls, payloadJson, blocks) => {
  expect(blocksAccountSwitch(waiting(cls, payloadJson))).toBe(blocks);
});
