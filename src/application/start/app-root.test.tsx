/*
 * Renders the whole app root against a test service, with a fake IndexedDB, and follows an account
 * from its start to its end on this browser. Accounts are written straight into the local store,
 * and the page then has to find them by itself. The lock manager is shared with a pretended second
 * page, which can steal the device at any moment. WebSockets are counted, because an open line is
 * the sign by which the tests tell how many engines run.
 */
import { act, cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { IDBFactory } from "fake-indexeddb";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { request } from "../../../service/testing/client";
import type { Person } from "../../../service/testing/people";
import { NamedLocks } from "../../testing/named-locks";
import { keepRecoveryKey, keptRecoveryKey } from "../account/keys/kept-recovery-key";
import { saveNewDevice } from "../account/saved-accounts";
import { newDeviceHere } from "../account/testing/new-device";
import { servePage } from "../account/testing/served-page";
import { readAccountDirectory, updateAccountDirectory } from "../storage/account-directory";
import { LocalStore } from "../storage/local-store";
import { AppRoot } from "./app-root";

const page = servePage();
/**
 * One lock manager serves all tests, as the device lock's module does: a page that still holds the
 * lock when its test ends also holds it in the next one, where only its handler is replaced.
 */
const locks = new NamedLocks();
/** How many lines to the service the page has opened, and those that it keeps: an engine that runs keeps one. */
let opened = 0;
const kept = new Set<WebSocket>();
class CountedSocket extends WebSocket {
  constructor(url: string) {
    super(url);
    opened += 1;
    kept.add(this);
    this.addEventListener("close", () => kept.delete(this));
  }
  /**
   * The close event comes later than the call. Taking the socket out right here lets a line that
   * is replaced within one event count as one, not two.
   */
  override close(code?: number, reason?: string): void {
    kept.delete(this);
    super.close(code, reason);
  }
}

beforeEach(() => {
  opened = 0;
  kept.clear();
  vi.stubGlobal("WebSocket", CountedSocket);
  // A new factory means that each test starts without accounts or databases.
  vi.stubGlobal("indexedDB", new IDBFactory());
  // Without a secure context the start would end at the screen for unsupported browsers.
  vi.stubGlobal("isSecureContext", true);
  Object.defineProperty(navigator, "locks", { value: locks, configurable: true });
});
afterEach(() => {
  // Unmounting aborts the present start, and that stops its engine.
  cleanup();
  vi.restoreAllMocks();
});

/** An account of its own on this browser. */
async function setUp(name: string, database?: string) {
  const account = await newDeviceHere(page.service, name);
  await saveNewDevice(await LocalStore.open(database), account.device, account.grant);
  return account;
}

/**
 * Goes straight to the service with the owner's token, so nothing in the page takes part in the
 * removal.
 */
const removeDevice = (owner: Person, deviceId: string) =>
  request(page.service.origin, `DELETE /v1/devices/${deviceId}`, null, owner.token);
/**
 * The name may be a part of the button's label here, while `press` wants the whole label.
 */
const isOpen = (name: string) => screen.findByRole("button", { name: new RegExp(name) });
const press = async (name: string) => userEvent.click(await screen.findByRole("button", { name }));
const heading = (name: string) => screen.findByRole("heading", { name });
/** Another page of the browser takes the device over, until it loses it in its turn. */
const openElsewhere = () =>
  void locks.request("lyrax-web-device", { steal: true }, () => new Promise(() => {})).catch(() => {});

/** Every engine that runs opens its line anew as soon as the network comes back, and before the event has ended. */
async function runningEngines(count: number): Promise<void> {
  // The count alone could be right just before a second engine opens its line. The online event
  // makes every running engine open one at once, so the check after it has no waiting: an engine
  // too many shows immediately.
  await waitFor(() => expect(kept.size).toBe(count));
  act(() => void window.dispatchEvent(new Event("online")));
  expect(kept.size).toBe(count);
}

test("the device moves between pages, and never has two engines", async () => {
  await setUp("Ada");
  render(<AppRoot />);
  await isOpen("Ada");
  await runningEngines(1);
  // The stolen lock aborts the start that the engine belongs to, so the engine has to be gone as
  // well, not only its screen. Using the device here steals the lock back and makes a new engine.
  openElsewhere();
  await heading("Vantro is open in another window");
  await runningEngines(0);
  await press("Use Vantro here");
  await isOpen("Ada");
  await runningEngines(1);
});

test("a start that another page overtakes goes no further", async () => {
  await setUp("Bea");
  // Only the first opening is delayed: in its midst the other page steals the lock, and 10 ms
  // later the store opens after all. The start then goes on with a signal that is already aborted.
  const stores = vi.spyOn(LocalStore, "open").mockImplementationOnce(async (name) => {
    openElsewhere();
    await new Promise((resolve) => setTimeout(resolve, 10));
    return LocalStore.open(name);
  });
  render(<AppRoot />);
  await heading("Vantro is open in another window");
  // The second call is the one made inside the delayed first. Waiting for it makes sure that the
  // overtaken start is moving again before the device is taken back.
  await waitFor(() => expect(stores).toHaveBeenCalledTimes(2));
  await press("Use Vantro here");
  await isOpen("Bea");
  // The first start would have got here before the second one.
  await waitFor(() => expect(opened).toBeGreaterThan(0));
  // The overtaken start ends at the abort check in `createEngine`, before it has an engine, so the
  // one line belongs to the second start.
  expect(opened).toBe(1);
});

test("without network the account opens, and catches up later", async () => {
  const { person } = await setUp("Cleo");
  // This is how fetch fails in a browser that has no network: it rejects with a TypeError instead
  // of answering.
  const offline = vi.spyOn(globalThis, "fetch").mockRejectedValue(new TypeError("Failed to fetch"));
  render(<AppRoot />);
  // The account is looked for by its username while the service can't be reached, and by its name
  // once fetch works again and the online event has fired.
  await isOpen(person.username);
  offline.mockRestore();
  act(() => void window.dispatchEvent(new Event("online")));
  await isOpen("Cleo");
});

test("a recovery key that its owner hadn't stored when the app went away is shown again, and then never more", async () => {
  const { device } = await setUp("Jan");
  await keepRecoveryKey(await LocalStore.open(), device.userId, "ABCD-EF23");
  // Only the components start anew. The stored data stays, and so does the state of the modules.
  const restart = async () => {
    cleanup();
    render(<AppRoot />);
  };
  await restart();
  await heading("Save your recovery key");
  // Leaves the screen without confirming anything, so the key has to come back.
  await restart();
  // The key was kept as ABCD-EF23, and the text of the field has no dash.
  expect((await screen.findByLabelText("Recovery key")).textContent).toBe("ABCDEF23");
  await userEvent.click(screen.getByRole("checkbox"));
  await press("Open Vantro");
  await isOpen("Jan");
  await restart();
  await isOpen("Jan");
  expect(await keptRecoveryKey(await LocalStore.open(), device.userId)).toBeNull();
});

test("an account that was removed elsewhere is erased here, and the person told; the others stay", async () => {
  const { person, device } = await setUp("Dora", "dora");
  await setUp("Eve", "eve");
  await removeDevice(person, device.deviceId);
  // The search and the path are traces of the removed account. Both have to be gone when the
  // person reads that they are signed out.
  localStorage.setItem("vantro.recentSearches", '["a secret"]');
  window.history.replaceState(null, "", "/home/c/secret");
  const { unmount } = render(<AppRoot />);
  await heading("Signed out");
  expect(window.location.pathname).toBe("/");
  screen.getByText(/^This computer was removed from your account/);
  // Eve's account stays in the list but isn't made active by itself.
  expect(await readAccountDirectory()).toMatchObject({ active: null, accounts: [{ database: "eve" }] });
  expect(localStorage.getItem("vantro.recentSearches")).toBeNull();
  expect((await indexedDB.databases()).map(({ name }) => name)).not.toContain("dora");
  await press("Link this computer again");
  // The page can't really be replaced in a test, so the call is only recorded and the root is
  // rendered anew by hand.
  const restart = vi.spyOn(window.location, "replace").mockImplementation(() => {});
  // Nobody writes in another name without having chosen it, also after the page was loaded again.
  await screen.findByRole("button", { name: "Use Eve" });
  unmount();
  render(<AppRoot />);
  await press("Use Eve");
  await waitFor(() => expect(restart).toHaveBeenCalledOnce());
  cleanup();
  render(<AppRoot />);
  await isOpen("Eve");
  await runningEngines(1);
  cleanup();
  await runningEngines(0);
});

test("keys that can't be read are kept, and lock out neither their own account nor the others", async () => {
  const { device, grant } = await setUp("Hugo", "hugo");
  await setUp("Ines", "ines");
  // Names the active account outright, so that the start reads Hugo's record whichever account was
  // saved last.
  await updateAccountDirectory((directory) => {
    directory.active = "hugo";
  });
  const store = await LocalStore.open("hugo");
  // The rest of the record stays valid. Only the keys have a form that can't be read, which leads
  // to the unreadable screen instead of a general error.
  const written = { ...device, keys: "of a newer version" };
  await store.setValue("device", written);
  const restart = vi.spyOn(window.location, "replace").mockImplementation(() => {});
  render(<AppRoot />);
  await heading("Vantro can't read this account's keys");
  await screen.findByRole("button", { name: "Use Ines" });
  await press("Sign in again");
  await waitFor(() => expect(restart).toHaveBeenCalledOnce());

  // The person signs in to the same account, in the database that was made for it.
  const database = (await readAccountDirectory()).pending?.database;
  await saveNewDevice(await LocalStore.open(database), device, grant);
  // The account is listed once, now with the new database, while the old one still holds its
  // record untouched.
  expect((await readAccountDirectory()).accounts).toMatchObject([{ database: "ines" }, { database }]);
  expect(await store.getValue("device")).toEqual(written);
});

test("an account whose session has ended gives way to another one, or is signed out", async () => {
  const { grant } = await setUp("Fay", "fay");
  await setUp("Gil", "gil");
  // Ends the session at the service only. The page still has its stored grant and finds out when
  // it uses it.
  await request(page.service.origin, "POST /v2/auth/logout", {}, grant.accessToken);
  const restart = vi.spyOn(window.location, "replace").mockImplementation(() => {});
  render(<AppRoot />);
  await heading("Sign in again");

  // Erases Gil behind the page's back, so its list still offers him. The choice fails, the
  // directory is read again, and the button goes while the message stays.
  await LocalStore.erase(null, "gil");
  await press("Use Gil");
  expect((await screen.findByRole("alert")).textContent).toBe(
    "This account was removed from this computer. Add it again to sign in.",
  );
  await waitFor(() => expect(screen.queryByRole("button", { name: "Use Gil" })).toBeNull());
  expect(restart).not.toHaveBeenCalled();

  // The first press asks for confirmation, and the second gives it.
  await press("Sign out");
  await press("Log out");
  await waitFor(() => expect(restart).toHaveBeenCalledWith("/"));
  expect(await readAccountDirectory()).toEqual({ active: null, accounts: [], pending: null });
});
