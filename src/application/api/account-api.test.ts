// @vitest-environment node
import { afterAll, beforeAll, expect, test } from "vitest";
import { firstDevice, mailedCode, newPerson, nextDevice, signUp } from "../../../service/testing/people";
import { startTestService, type TestService } from "../../../service/testing/running";
import { startLoopbackServer } from "../../testing/loopback-server";
import * as account from "./account-api";
import * as keyBackup from "./account-key-backup-api";
import { passkeys, removePasskey } from "./account-passkeys-api";
import * as recovery from "./account-recovery-api";
import { register, resendVerification, verifyEmail } from "./account-registration-api";
import { login, logout } from "./account-sign-in-api";
import { ApiClient, type ApiOwner } from "./api";
import { listAccountDevices, removeDevice } from "./devices-api";

/**
 * Both are filled before the first test and shared by all that use the real service, so each test
 * works with its own people and addresses.
 */
let service: TestService;
let anyone: ApiOwner;

beforeAll(async () => {
  service = await startTestService();
  anyone = { api: new ApiClient(service.origin) };
});
afterAll(() => service.end());

/**
 * Renewal is refused at once, so a session that has ended shows up as a 401 and isn't hidden by a
 * second try.
 */
const signedIn = (accessToken: string): ApiOwner => ({
  api: new ApiClient(service.origin, { token: () => accessToken, reauthenticate: async () => false }),
});

test("from signing up to a moved account, every answer has the expected form", async () => {
  const [email, password] = ["ada@example.test", "an engine of brass"];
  await register(anyone, "Ada", email, password);
  await resendVerification(anyone, email);
  const code = mailedCode(service, email);
  expect(await verifyEmail(anyone, email, code, password)).toMatchObject({ verified: true });
  await recovery.forgotPassword(anyone, email);
  // From here only the new password counts; the login below proves that the reset took effect.
  await recovery.resetPassword(anyone, email, mailedCode(service, email), "an engine of steel");

  const grant = await login(anyone, email, "an engine of steel", "Laptop");
  const ada = signedIn(grant.accessToken);
  // The seed is kept for the device that is added after the account has moved.
  const { seed } = await firstDevice(service, grant.accessToken);
  expect(await account.me(ada)).toMatchObject({ account: { email }, session: { id: grant.session.id } });
  expect((await account.rename(ada, "Ada L.")).name).toBe("Ada L.");
  // This goes back to the first password, which the recovery codes below are then made with.
  await account.changePassword(ada, "an engine of steel", password);
  expect(await account.workspaces(ada)).toMatchObject({ workspaces: [{ kind: "personal" }] });
  expect(await account.selectWorkspace(ada, "personal")).toEqual({ selectedWorkspaceId: "personal" });
  expect(await passkeys(ada)).toEqual({ available: true, passkeys: [] });
  expect(await keyBackup.keyBackupStatus(ada)).toEqual({ exists: false, updatedAt: null });
  expect(await keyBackup.removeKeyBackup(ada)).toEqual({ ok: true });

  const { codes } = await account.makeRecoveryCodes(ada, password);
  // None is spent yet, so all are left. Recovering with codes[0] uses up one, and the count drops
  // to codes.length - 1.
  expect(await account.recoveryCodesStatus(ada)).toMatchObject({ remaining: codes.length });
  const { ticket } = await recovery.recoverStart(anyone, email, codes[0] ?? "", "ada@elsewhere.test");
  // The second code goes to the new address, which shows that whoever moves the account can read
  // mail there.
  const newCode = mailedCode(service, "ada@elsewhere.test");
  const moved = await recovery.recoverComplete(anyone, ticket, newCode, "the engine moved");
  expect(moved).toMatchObject({ email: "ada@elsewhere.test", remainingCodes: codes.length - 1 });

  // Recovery has set another password, and the rest of the test runs on a session that began after
  // it.
  const again = await login(anyone, moved.email, "the engine moved", "Laptop");
  const back = signedIn(again.accessToken);
  await nextDevice(service, again.accessToken, seed);
  await account.revokeRecoveryCodes(back, "the engine moved");
  const other = await login(anyone, moved.email, "the engine moved", "Phone");
  await account.endSession(back, other.session.id);
  // toMatchObject also compares the length of an array. So the phone's session is gone, and so is
  // the one from before the recovery.
  expect(await account.sessions(back)).toMatchObject([
    { id: again.session.id, label: "Laptop", current: true },
  ]);
  expect((await account.deleteAccount(back, "the engine moved", moved.email)).deleted).toBe(true);
  // The token went with the account, so even signing out is refused.
  await expect(logout(back)).rejects.toMatchObject({ status: 401 });
});

test("devices are listed and removed", async () => {
  const { token, deviceId } = await newPerson(service, "Dina");
  const dina = signedIn(token);
  expect(await listAccountDevices(dina)).toMatchObject([{ id: deviceId, current: true, revokedAt: null }]);
  // The device removed is the one in use, so its own session ends and the next request gets a 401.
  await removeDevice(dina, deviceId);
  await expect(listAccountDevices(dina)).rejects.toMatchObject({ status: 401 });
});

test("what wasn't given isn't sent, and ids stay one segment of the path", async () => {
  // Every request gets an empty object, since only what was sent matters here. That satisfies
  // register, but the other calls expect more and reject, so their failures are swallowed.
  const server = await startLoopbackServer((_request, response) => response.writeHead(200).end("{}"));
  const there = { api: new ApiClient(server.base) };
  const unread = () => {};
  await register(there, "Ada", "a@b.test", "password", "");
  // Neither the missing device nor the empty one-time code may appear in the body: both are
  // undefined by then, and JSON leaves such members out.
  await login(there, "a@b.test", "password", "Laptop", undefined, "").catch(unread);
  await keyBackup.keyUnlock(there, null).catch(unread);
  await keyBackup.keyUnlock(there, "123456").catch(unread);
  await removePasskey(there, "a/../b").catch(unread);
  // A DELETE without a body is recorded as an empty string, which JSON.parse would throw on, so it
  // is passed through as it is.
  expect(server.requests.map(({ body }) => body && JSON.parse(body))).toEqual([
    { name: "Ada", email: "a@b.test", password: "password" },
    { email: "a@b.test", password: "password", deviceName: "Laptop" },
    {},
    { code: "123456" },
    "",
  ]);
  // Unescaped, "a/../b" would be resolved to "b" and name another passkey. With its slashes
  // written as %2F it stays one segment.
  expect(server.requests.at(-1)?.path).toBe("/v2/account/passkeys/a%2F..%2Fb");
});

test("a negative answer is a failure", async () => {
  // The status is 200 on purpose: only the schemas, which accept nothing but true, can turn these
  // answers into failures. One body serves both calls.
  const server = await startLoopbackServer((_request, response) =>
    response.writeHead(200).end('{"verified":false,"ok":false}'),
  );
  const there = { api: new ApiClient(server.base) };
  await expect(verifyEmail(there, "a@b.test", "123456", "password")).rejects.toMatchObject({
    code: "decode",
  });
  await expect(keyBackup.removeKeyBackup(there)).rejects.toMatchObject({ code: "decode" });
});

test("an address that isn't confirmed yet can't sign in", async () => {
  const { email, password } = await signUp(service, "Una");
  // Uma gets the password that is used to sign in, so the refusal can only be about her address.
  await register(anyone, "Uma", "uma@example.test", password);
  await expect(login(anyone, "uma@example.test", password, "Laptop")).rejects.toMatchObject({
    code: "email_unverified",
  });
  await expect(login(anyone, email, "not the password", "Laptop")).rejects.toMatchObject({ status: 401 });
});
