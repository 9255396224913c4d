// @vitest-environment node
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { signUp } from "../../../service/testing/people";
import { startTestService, type TestService } from "../../../service/testing/running";
import { keyBackupStatus } from "../api/account-key-backup-api";
import { login } from "../api/account-sign-in-api";
import { ApiClient } from "../api/api";
import { SetupGrantSession } from "./setup-session";

/**
 * Sixteen of these minutes outlast the life of an access token at the service.
 */
const MINUTE = 60_000;

let service: TestService;

beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.end());

async function signIn(name: string) {
  const { email, password } = await signUp(service, name);
  return login({ api: new ApiClient(service.origin) }, email, password, "Laptop");
}

test("calls that meet an expired token share one refresh, whose whole grant is handed on", async () => {
  const grant = await signIn("Sia");
  const session = new SetupGrantSession(service.origin, grant);
  // Both calls below must meet an expired token. With one that still held, no refresh would be
  // counted.
  await service.pass(16 * MINUTE);
  const requests = vi.spyOn(globalThis, "fetch");
  // While a refresh runs, `reauthenticate` keeps its promise in `refreshing`, so a second caller
  // gets the first one's result and the refresh token isn't spent twice.
  await Promise.all([keyBackupStatus(session), keyBackupStatus(session)]);
  const refreshes = requests.mock.calls.filter(([url]) => String(url).endsWith("/refresh"));
  requests.mockRestore();
  expect(refreshes).toHaveLength(1);
  expect(session.grant.refreshToken).not.toBe(grant.refreshToken);
  expect(session.token()).toBe(session.grant.accessToken);
});

test("a refusal ends it for good and is told once; trouble on the way doesn't", async () => {
  const onEnded = vi.fn();
  const session = new SetupGrantSession(service.origin, await signIn("Sol"), onEnded);
  const path = "/v2/auth/refresh";
  // A 502 is no verdict on the session: `refresh` returns false and leaves `ended` null, so the
  // second try can succeed.
  service.trouble({ kind: "refuse", path, status: 502, code: "busy" });
  expect(await session.reauthenticate()).toBe(false);
  expect(session.endedBecause).toBeNull();
  expect(await session.reauthenticate()).toBe(true);

  service.trouble({ kind: "refuse", path, status: 401, code: "account_disabled" });
  // The two callers share one refresh, so `onEnded` is called once. The call after them returns
  // false at the check of `ended`, without asking the service.
  expect(await Promise.all([session.reauthenticate(), session.reauthenticate()])).toEqual([false, false]);
  expect(await session.reauthenticate()).toBe(false);
  expect(onEnded.mock.calls).toEqual([["account_disabled"]]);
  expect(session.endedBecause).toBe("account_disabled");
});
