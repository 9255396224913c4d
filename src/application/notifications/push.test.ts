import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ServerInfo } from "../../../contract/server-info";
import { makeEngine } from "../../testing/engine";
import type { RuntimeConfig } from "../api/config";
import * as config from "../api/config";
import { disablePush, needsHomeScreenForPush, pushErrorText, pushStatus, registerPush } from "./push";
import { loadPushMessaging, PushError } from "./push-client";
import { isPushRegistered } from "./push-registration";

vi.mock("./push-client", async (original) => ({
  ...(await original<typeof import("./push-client")>()),
  loadPushMessaging: vi.fn(),
}));

const HOUR = 60 * 60_000;
const getToken = vi.fn();
const deleteToken = vi.fn(async () => {});

beforeEach(() => {
  localStorage.clear();
  getToken.mockReset().mockResolvedValue("token-1");
  vi.mocked(loadPushMessaging).mockResolvedValue({ getToken, deleteToken });
  vi.spyOn(config, "getRuntimeConfig").mockReturnValue({ firebase: { vapidKey: "key" } } as RuntimeConfig);
  vi.stubGlobal("Notification", { permission: "granted" });
  vi.stubGlobal("PushManager", class {});
  vi.stubGlobal("navigator", { serviceWorker: { ready: Promise.resolve({}) } });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

async function setUp() {
  const engine = await makeEngine({
    state: { server: { features: ["push-fcm"] } as unknown as ServerInfo },
    answers: { "PUT /v1/devices/current/fcm": {}, "DELETE /v1/devices/current/fcm": {} },
  });
  const told = () => engine.requests.splice(0).map(({ route, body }) => `${route} ${JSON.stringify(body)}`);
  return { engine, told };
}

test("the service hears of a token when it is new, once a day, and whenever the user insists", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  const { engine, told } = await setUp();
  const put = (token: string) => [`PUT /v1/devices/current/fcm {"token":"${token}"}`];
  await registerPush(engine);
  expect([told(), isPushRegistered(engine.device.deviceId)]).toEqual([put("token-1"), true]);
  vi.setSystemTime(Date.now() + 23 * HOUR);
  await registerPush(engine);
  expect(told()).toEqual([]);
  await registerPush(engine, { force: true });
  expect(told()).toEqual(put("token-1"));
  vi.setSystemTime(Date.now() + 25 * HOUR);
  await registerPush(engine);
  expect(told()).toEqual(put("token-1"));
  getToken.mockResolvedValue("token-2");
  await registerPush(engine);
  expect(told()).toEqual(put("token-2"));
  await disablePush(engine);
  expect(isPushRegistered(engine.device.deviceId)).toBe(false);
  expect(deleteToken).toHaveBeenCalledOnce();
});

test("where push messages aren't possible or allowed, nothing is asked for", async () => {
  const { engine, told } = await setUp();
  vi.stubGlobal("Notification", { permission: "default" });
  await registerPush(engine);
  vi.stubGlobal("Notification", { permission: "granted" });
  vi.stubGlobal("vantroDesktop", {});
  await registerPush(engine);
  expect([told(), getToken.mock.calls.length]).toEqual([[], 0]);
});

test("the provider's failures are told in words", async () => {
  const { engine } = await setUp();
  getToken.mockResolvedValueOnce("");
  await expect(registerPush(engine)).rejects.toThrow("No notification token was issued. Try again.");
  getToken.mockRejectedValueOnce(new Error("Permission was blocked"));
  await expect(registerPush(engine)).rejects.toThrow("Notifications aren't allowed for this site.");
  vi.mocked(loadPushMessaging).mockRejectedValueOnce(new PushError("Not here"));
  await expect(registerPush(engine)).rejects.toThrow("Not here");
  expect(pushErrorText("Failed to FETCH")).toMatch(/^Couldn't reach Google's/);
  expect(pushErrorText(new Error("?"))).toBe("Background notifications couldn't be turned on.");
});

test("the status names the first thing that stands in the way", () => {
  const yes = { supported: true, secure: true, serverOffers: true, configured: true, enabled: true };
  const all = { ...yes, permission: "granted", registered: true, busy: true, error: true };
  const order = [
    [{}, "on"],
    [{ registered: false }, "registering"],
    [{ busy: false }, "failed"],
    [{ error: false }, "needs-registration"],
    [{ enabled: false }, "off"],
    [{ permission: "default" }, "needs-permission"],
    [{ permission: "denied" }, "denied"],
    [{ configured: false }, "not-configured"],
    [{ serverOffers: false }, "not-offered"],
    [{ secure: false }, "insecure"],
    [{ supported: false }, "unsupported"],
  ] as const;
  let facts = all;
  for (const [change, expected] of order) {
    facts = { ...facts, ...change };
    expect(pushStatus(facts)).toBe(expected);
  }
});

test.each([
  ["Mozilla/5.0 (iPhone; CPU iPhone OS 17_0)", false, 5, true],
  ["Mozilla/5.0 (iPhone; CPU iPhone OS 17_0)", true, 5, false],
  ["Mozilla/5.0 (Macintosh; Intel Mac OS X)", false, 5, true],
  ["Mozilla/5.0 (Macintosh; Intel Mac OS X)", false, 0, false],
])("%s, on the home screen: %s, %i fingers", (userAgent, standalone, touchPoints, expected) => {
  expect(needsHomeScreenForPush(userAgent, standalone, touchPoints)).toBe(expected);
});
