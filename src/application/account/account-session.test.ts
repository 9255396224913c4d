// @vitest-environment node
import "fake-indexeddb/auto";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import type { SessionGrant } from "../../../contract/accounts/account-records";
import { firstDevice, signUp } from "../../../service/testing/people";
import { startTestService, type TestService } from "../../../service/testing/running";
import { me } from "../api/account-api";
import { login, logout } from "../api/account-sign-in-api";
import { ApiClient } from "../api/api";
import { LocalStore } from "../storage/local-store";
import { AccountSession } from "./account-session";
import { TokenVault } from "./token-vault";

/**
 * As long as the session's own reuse margin, so that the reload test can stand exactly on its
 * edge.
 */
const MINUTE = 60_000;

let service: TestService;
let store: LocalStore;
let vault: TokenVault;
let grant: SessionGrant;
const ended = vi.fn();

beforeAll(async () => {
  vi.stubGlobal("window", {});
  service = await startTestService();
});
afterAll(() => service.end());

/**
 * Numbers the databases and accounts, so that no test finds the tokens of the one before.
 */
let people = 0;

beforeEach(async () => {
  people += 1;
  store = await LocalStore.open(`person-${people}`);
  vault = new TokenVault(store);
  const { email, password } = await signUp(service, `Person${people}`);
  grant = await login({ api: new ApiClient(service.origin) }, email, password, "Laptop");
  await firstDevice(service, grant.accessToken);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  ended.mockClear();
});

/** A page's session over the tokens that the browser holds. */
const openPage = () => new AccountSession(service.origin, vault, ended);

/**
 * Adopting also saves the grant in the vault, which is where a later `openPage()` finds it.
 */
async function signedIn(): Promise<AccountSession> {
  const session = openPage();
  await session.adopt(grant);
  return session;
}

/** How often a refresh token has been spent from here on. */
function countRefreshes(): () => number {
  // The spy lets requests through to the test service and counts only those made after this call.
  const requests = vi.spyOn(globalThis, "fetch");
  return () => requests.mock.calls.filter(([url]) => String(url).endsWith("/v2/auth/refresh")).length;
}

const ask = (session: AccountSession) => me({ api: new ApiClient(service.origin, session) });

test("requests whose token has expired share one refresh", async () => {
  const session = await signedIn();
  // The stored refresh token is still the one this page knows, so the session refreshes without
  // looking at the expiry time. Whoever asks while that runs is handed the same promise.
  await service.pass(16 * MINUTE);
  const refreshes = countRefreshes();
  const answers = await Promise.all([ask(session), ask(session), ask(session)]);
  expect(answers.map((answer) => answer.session.id)).toEqual(Array(3).fill(grant.session.id));
  expect(refreshes()).toBe(1);
  expect(session.token()).not.toBe(grant.accessToken);
});

test("a page that had to wait takes over the tokens of the page before it", async () => {
  // A queue in place of the browser's locks: each callback starts when the one before it has
  // finished.
  let last: Promise<unknown> = Promise.resolve();
  const request = vi.fn((_name: string, use: () => Promise<unknown>) => {
    last = last.then(use);
    return last;
  });
  vi.stubGlobal("navigator", { locks: { request } });
  // Both pages adopt the same grant and so know the same refresh token. The first to get the lock
  // spends it and saves new tokens; the second then reads a different refresh token from the vault
  // and takes those over without a request.
  const [one, other] = [await signedIn(), await signedIn()];
  const refreshes = countRefreshes();
  expect(await Promise.all([one.reauthenticate(), other.reauthenticate()])).toEqual([true, true]);
  // Restoring mocks doesn't undo a stubbed global, so the locks are taken away by hand. Later
  // tests refresh without one.
  vi.stubGlobal("navigator", undefined);
  expect(refreshes()).toBe(1);
  expect(other.token()).toBe(one.token());
  expect(request.mock.lastCall?.[0]).toBe(`vantro-session-refresh:${grant.session.id}`);
  await ask(other);
});

test("after a reload the stored access token is used while it lasts for more than a minute", async () => {
  await signedIn();
  const refreshes = countRefreshes();
  // 60,001 ms are left, just over the margin of 60,000, so the new page takes the stored token.
  // Only `Date` is faked, as requests and the database still need real timers.
  vi.useFakeTimers({ toFake: ["Date"], now: grant.accessTokenExpiresAt - MINUTE - 1 });
  const early = openPage();
  expect([await early.restorable(), await early.reauthenticate()]).toEqual([true, true]);
  expect([early.token(), refreshes()]).toEqual([grant.accessToken, 0]);

  // Exactly 60,000 ms are left, which isn't more than the margin, so this page refreshes.
  vi.setSystemTime(grant.accessTokenExpiresAt - MINUTE);
  const late = openPage();
  expect(await late.reauthenticate()).toBe(true);
  expect(refreshes()).toBe(1);
  expect(late.token()).not.toBe(grant.accessToken);

  // A year later the refresh token has expired too. `restorable` sees that from the stored expiry
  // time, without asking the service.
  vi.setSystemTime(Date.now() + 365 * 24 * 60 * MINUTE);
  expect(await openPage().restorable()).toBe(false);
});

test("only a refusal ends the session, and it leaves no tokens behind", async () => {
  const session = await signedIn();
  // A 503 says nothing about the session, so the tokens stay and the next attempt succeeds with
  // them.
  service.trouble({ kind: "refuse", path: "/v2/auth/refresh", status: 503, code: "busy" });
  expect(await session.reauthenticate()).toBe(false);
  expect(ended).not.toHaveBeenCalled();
  expect(await session.reauthenticate()).toBe(true);

  // The page still holds its tokens after this. It learns of the end when both its request and the
  // refresh that follows are refused with 401.
  await logout({ api: new ApiClient(service.origin, session) });
  await expect(ask(session)).rejects.toMatchObject({ status: 401 });
  expect(ended.mock.calls).toEqual([["session_ended"]]);
  expect([session.token(), await vault.load(), await session.restorable()]).toEqual([null, null, false]);
});

test("a disabled account is told apart", async () => {
  const session = await signedIn();
  const path = "/v2/auth/refresh";
  service.trouble({ kind: "refuse", path, status: 401, code: "account_disabled" });
  expect(await session.reauthenticate()).toBe(false);
  expect(ended.mock.calls).toEqual([["account_disabled"]]);
});

test("a refused session ends also when its stored tokens can't be deleted", async () => {
  const session = await signedIn();
  await logout({ api: new ApiClient(service.origin, session) });
  // `forget` empties the memory before it touches the vault, and its failure is swallowed, so
  // `ended` is still called.
  vi.spyOn(vault, "clear").mockRejectedValueOnce(new DOMException("The disk is full.", "QuotaExceededError"));
  await expect(ask(session)).rejects.toMatchObject({ status: 401 });
  expect(ended.mock.calls).toEqual([["session_ended"]]);
  expect(session.token()).toBeNull();
});

test("tokens that couldn't be stored are still the ones to refresh with", async () => {
  const session = await signedIn();
  // By the time saving fails, the service has already exchanged the refresh token. The new tokens
  // are in memory only, and the vault keeps the spent ones.
  const save = vi.spyOn(vault, "save").mockRejectedValueOnce(new Error("OS secure storage is unavailable."));
  expect(await session.reauthenticate()).toBe(false);
  const unsaved = session.token();
  expect((await vault.load())?.accessToken).toBe(grant.accessToken);

  // Works only because the session remembers that its tokens are unsaved and refreshes with those
  // in memory. The spent token from the vault would be refused, and that would end the session.
  expect(await session.reauthenticate()).toBe(true);
  expect(save).toHaveBeenCalledTimes(2);
  expect(session.token()).not.toBe(unsaved);
  expect((await vault.load())?.accessToken).toBe(session.token());
  expect(ended).not.toHaveBeenCalled();
});

test("tokens that couldn't be stored get another chance before the page is left", async () => {
  const session = await signedIn();
  vi.spyOn(vault, "save").mockRejectedValueOnce(new Error("The disk is full."));
  expect(await session.reauthenticate()).toBe(false);
  await session.suspend();
  expect((await vault.load())?.accessToken).toBe(session.token());
});

test("a refresh that comes back after the sign-out stores nothing", async () => {
  await signedIn();
  // At the moment of expiry the stored token can't be reused, so the new page has to send a
  // refresh.
  vi.useFakeTimers({ toFake: ["Date"], now: grant.accessTokenExpiresAt });
  const session = openPage();
  const fetch = globalThis.fetch;
  // Signs out after the service has answered but before the session sees the answer. `forget`
  // raises the change count, by which the session notices and drops the new tokens.
  vi.spyOn(globalThis, "fetch").mockImplementationOnce(async (...request) => {
    const response = await fetch(...request);
    await session.forget();
    return response;
  });
  expect(await session.reauthenticate()).toBe(false);
  expect([session.token(), await vault.load()]).toEqual([null, null]);
});

test("while suspended it starts no refresh, and suspending waits for the one that runs", async () => {
  // Left unawaited, so that `suspend` meets a refresh that is still running.
  const session = await signedIn();
  const refreshing = session.reauthenticate();
  await session.suspend();
  expect((await vault.load())?.accessToken).toBe(session.token());
  expect(session.token()).not.toBe(grant.accessToken);
  expect(await refreshing).toBe(true);

  const refreshes = countRefreshes();
  expect(await session.reauthenticate()).toBe(false);
  expect(refreshes()).toBe(0);
  session.resume();
  expect(await session.reauthenticate()).toBe(true);
});
