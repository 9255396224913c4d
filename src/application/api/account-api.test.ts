// @vitest-environment node
import { afterAll, beforeAll, expect, test } from "vitest";
import { mailedCode, newPerson, signUp } from "../../../service/testing/people";
import { startTestService, type TestService } from "../../../service/testing/running";
import { startLoopbackServer } from "../../testing/loopback-server";
import { AccountApi } from "./account-api";
import { ApiClient } from "./api";
import { listAccountDevices, removeDevice } from "./devices-api";

let service: TestService;
let anyone: AccountApi;

beforeAll(async () => {
  service = await startTestService();
  anyone = AccountApi.anonymous(service.origin);
});
afterAll(() => service.end());

const signedIn = (accessToken: string) =>
  new ApiClient(service.origin, { token: () => accessToken, reauthenticate: async () => false });

test("from signing up to a moved account, every answer has the expected form", async () => {
  const [email, password] = ["ada@example.test", "an engine of brass"];
  await anyone.register("Ada", email, password);
  await anyone.resendVerification(email);
  expect(await anyone.verifyEmail(email, mailedCode(service, email), password)).toEqual({ verified: true });
  await anyone.forgotPassword(email);
  await anyone.resetPassword(email, mailedCode(service, email), "an engine of steel");

  const grant = await anyone.login(email, "an engine of steel", "Laptop");
  const account = new AccountApi(signedIn(grant.accessToken));
  expect(await account.me()).toMatchObject({ account: { email }, session: { id: grant.session.id } });
  expect((await account.rename("Ada L.")).name).toBe("Ada L.");
  await account.changePassword("an engine of steel", password);
  expect(await account.workspaces()).toMatchObject({ workspaces: [{ kind: "personal" }] });
  expect(await account.selectWorkspace("personal")).toEqual({ selectedWorkspaceId: "personal" });
  expect(await account.passkeys()).toEqual({ available: true, passkeys: [] });
  expect(await account.keyBackupStatus()).toEqual({ exists: false, updatedAt: null });
  expect(await account.removeKeyBackup()).toEqual({ ok: true });

  const { codes } = await account.makeRecoveryCodes(password);
  expect(await account.recoveryCodesStatus()).toMatchObject({ remaining: codes.length });
  const { ticket } = await anyone.recoverStart(email, codes[0] ?? "", "ada@elsewhere.test");
  const code = mailedCode(service, "ada@elsewhere.test");
  const moved = await anyone.recoverComplete(ticket, code, "the engine moved");
  expect(moved).toEqual({ email: "ada@elsewhere.test", remainingCodes: codes.length - 1 });

  const again = await anyone.login(moved.email, "the engine moved", "Laptop");
  const back = new AccountApi(signedIn(again.accessToken));
  await back.revokeRecoveryCodes("the engine moved");
  const other = await anyone.login(moved.email, "the engine moved", "Phone");
  await back.endSession(other.session.id);
  expect(await back.sessions()).toMatchObject([{ id: again.session.id, label: "Laptop", current: true }]);
  expect((await back.deleteAccount("the engine moved", moved.email)).deleted).toBe(true);
  await expect(back.logout()).rejects.toMatchObject({ status: 401 });
});

test("devices are listed and removed", async () => {
  const { token, deviceId } = await newPerson(service, "Dina");
  const owner = { api: signedIn(token) };
  expect(await listAccountDevices(owner)).toMatchObject([{ id: deviceId, current: true, revokedAt: null }]);
  await removeDevice(owner, deviceId);
  await expect(listAccountDevices(owner)).rejects.toMatchObject({ status: 401 });
});

test("what wasn't given isn't sent, and ids stay one segment of the path", async () => {
  const server = await startLoopbackServer((_request, response) => response.writeHead(200).end("{}"));
  const api = AccountApi.anonymous(server.base);
  const unread = () => {};
  await api.register("Ada", "a@b.test", "password", "");
  await api.login("a@b.test", "password", "Laptop", undefined, "").catch(unread);
  await api.keyUnlock(null).catch(unread);
  await api.keyUnlock("123456").catch(unread);
  await api.removePasskey("a/../b").catch(unread);
  expect(server.requests.map(({ body }) => body && JSON.parse(body))).toEqual([
    { name: "Ada", email: "a@b.test", password: "password" },
    { email: "a@b.test", password: "password", deviceName: "Laptop" },
    {},
    { code: "123456" },
    "",
  ]);
  expect(server.requests.at(-1)?.path).toBe("/v2/account/passkeys/a%2F..%2Fb");
});

test("a negative answer is a failure", async () => {
  const server = await startLoopbackServer((_request, response) =>
    response.writeHead(200).end('{"verified":false,"ok":false}'),
  );
  const api = AccountApi.anonymous(server.base);
  await expect(api.verifyEmail("a@b.test", "123456", "password")).rejects.toMatchObject({ code: "decode" });
  await expect(api.removeKeyBackup()).rejects.toMatchObject({ code: "decode" });
});

test("an address that isn't confirmed yet can't sign in", async () => {
  const { email, password } = await signUp(service, "Una");
  await anyone.register("Uma", "uma@example.test", password);
  await expect(anyone.login("uma@example.test", password, "Laptop")).rejects.toMatchObject({
    code: "email_unverified",
  });
  await expect(anyone.login(email, "not the password", "Laptop")).rejects.toMatchObject({ status: 401 });
});
