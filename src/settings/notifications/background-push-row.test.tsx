import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ServerInfo } from "../../../contract/server-info";
import type { RuntimeConfig } from "../../application/api/config";
import * as config from "../../application/api/config";
import { loadPushMessaging, PushError } from "../../application/notifications/push-client";
import { updatePreferences } from "../../application/preferences/prefs";
import { renderSignedIn } from "../../testing/signed-in";
import { BackgroundPushRow } from "./background-push-row";

vi.mock("../../application/notifications/push-client", async (original) => ({
  ...(await original<typeof import("../../application/notifications/push-client")>()),
  loadPushMessaging: vi.fn(),
}));

beforeEach(() => {
  localStorage.clear();
  updatePreferences({ notifications: true });
  vi.spyOn(config, "getRuntimeConfig").mockReturnValue({ firebase: { vapidKey: "key" } } as RuntimeConfig);
  vi.stubGlobal("Notification", { permission: "granted" });
  vi.stubGlobal("PushManager", class {});
  vi.stubGlobal("isSecureContext", true);
  Object.defineProperty(navigator, "serviceWorker", {
    configurable: true,
    value: { ready: Promise.resolve({}) },
  });
});
afterEach(() => {
  Reflect.deleteProperty(navigator, "serviceWorker");
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));

test("the test says when this computer shows no notices", async () => {
  vi.stubGlobal("vantroDesktop", { state: async () => ({ withoutEffect: ["notifications"] }) });
  await renderSignedIn(<BackgroundPushRow permission="granted" />);
  await press("Send a test notification");
  await screen.findByText(/^This computer can't show notifications yet/);
});

test("a browser is told of messages once that worked, and until it is turned off", async () => {
  await renderSignedIn(<BackgroundPushRow permission="granted" />, {
    state: { server: { features: ["push-fcm"] } as unknown as ServerInfo },
    answers: { "PUT /v1/devices/current/fcm": {}, "DELETE /v1/devices/current/fcm": {} },
  });
  vi.mocked(loadPushMessaging).mockRejectedValueOnce(new PushError("Not on this computer."));
  await press("Turn on");
  await screen.findByText("Not on this computer.");
  screen.getByText("Background notifications couldn't be turned on.");

  vi.mocked(loadPushMessaging).mockResolvedValue({
    getToken: async () => "token",
    deleteToken: async () => {},
  });
  await press("Try again");
  await screen.findByText(/^On: this computer is notified/);
  await press("Turn off on this computer");
  await screen.findByText("Get notified of messages and calls even when Vantro isn't open.");
  expect(screen.queryByRole("alert")).toBeNull();
});
