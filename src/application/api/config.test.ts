import { beforeEach, expect, it, vi } from "vitest";

type Config = typeof import("./config");

let config: Config;

/** Every test starts a new page. */
beforeEach(async () => {
  localStorage.clear();
  await startPage();
});

async function startPage() {
  vi.resetModules();
  config = await import("./config");
}

const serving = (document: unknown, init: ResponseInit = {}) =>
  vi.fn<typeof fetch>(async () => Response.json(document, init));

const push = {
  apiKey: "k".repeat(10),
  projectId: "lyrax-app",
  messagingSenderId: "123456",
  appId: "1:23:web:4af",
  vapidKey: "v".repeat(87),
};

it.each([
  ["https://api.example.com", "https://api.example.com"],
  ["https://api.example.com/", "https://api.example.com"],
  ["http://localhost:8080", "http://localhost:8080"],
  ["http://127.0.0.1", "http://127.0.0.1"],
  ["http://api.localhost", "http://api.localhost"],
  ["", ""],
])("takes the API base %j", async (apiBase, expected) => {
  expect((await config.loadRuntimeConfig(serving({ apiBase, extra: 1 }))).apiBase).toBe(expected);
});

it.each([
  "http://api.example.com",
  "http://[::1]",
  "https://api.example.com/v1",
  "https://api.example.com?",
  "https://api.example.com/#top",
  "https://user@api.example.com",
  "wss://api.example.com",
  "api.example.com",
])("refuses the API base %j", async (apiBase) => {
  await expect(config.loadRuntimeConfig(serving({ apiBase }))).rejects.toThrow(
    "config.json is invalid: apiBase must be empty or an https origin",
  );
});

it.each([
  [{ wsUrl: "https://a.example/v1/ws" }, "wsUrl must be a wss:// URL"],
  [{ wsUrl: "ws://a.example/v1/ws", apiBase: "ftp://a" }, "apiBase must be empty or an https origin"],
  [
    { firebase: { ...push, vapidKey: "v".repeat(79) } },
    "firebase.vapidKey must be the Web Push key pair's public key",
  ],
  [{ firebase: { ...push, appId: "1:23:ios:4af" } }, "firebase.appId must be a web app's id (1:…:web:…)"],
  [{ environment: "test" }, ""],
  [[], ""],
])("refuses %j with its first problem", async (document, problem) => {
  await expect(config.loadRuntimeConfig(serving(document))).rejects.toThrow(
    `config.json is invalid: ${problem}`,
  );
});

it("does without a document", async () => {
  const missing = [
    serving({ apiBase: "https://a.example" }, { status: 404 }),
    serving({ apiBase: "https://a.example" }, { headers: { "content-type": "text/html" } }),
    vi.fn<typeof fetch>().mockRejectedValue(new TypeError("offline")),
  ];
  for (const request of missing) {
    expect(await config.loadRuntimeConfig(request)).toStrictEqual({
      apiBase: "",
      wsUrl: null,
      publicUrl: null,
      environment: "production",
      firebase: null,
    });
  }
});

it.each([
  [{}, `ws://${location.host}/v1/ws`],
  [{ apiBase: "https://a.example" }, "wss://a.example/v1/ws"],
  [{ apiBase: "http://localhost:81" }, "ws://localhost:81/v1/ws"],
  [{ apiBase: "https://a.example", wsUrl: "wss://b.example/socket?x=1" }, "wss://b.example/socket?x=1"],
])("finds the socket of %j", async (document, url) => {
  await config.refreshRuntimeConfig(serving(document));
  expect(config.socketUrl()).toBe(url);
});

it.each([
  [{ apiBase: "https://a.example" }, "https://a.example"],
  // Only the app itself reaches the service by the page's own origin.
  [{ wsUrl: "ws://127.0.0.1:4000/v1/ws" }, "http://127.0.0.1:4000"],
])("tells other programs where the service is, by %j", async (document, origin) => {
  await config.refreshRuntimeConfig(serving(document));
  expect(config.serviceOrigin()).toBe(origin);
});

it("keeps its addresses while it runs, and takes new ones at the next start", async () => {
  await config.initRuntimeConfig(serving({ apiBase: "https://old.example", firebase: push }));
  expect(config.getRuntimeConfig().firebase).toStrictEqual(push);

  await startPage();
  const request = serving({ apiBase: "https://new.example" });
  await config.initRuntimeConfig(request);
  expect(request).toHaveBeenCalledOnce();
  await vi.waitFor(() => expect(config.readCachedRuntimeConfig()?.apiBase).toBe("https://new.example"));
  expect(config.getApiBase()).toBe("https://old.example");

  await startPage();
  await config.initRuntimeConfig(serving({}));
  expect(config.getApiBase()).toBe("https://new.example");
});

it("fails at the start after the document became invalid", async () => {
  await config.initRuntimeConfig(serving({ apiBase: "https://old.example" }));

  await startPage();
  const invalid = serving({ apiBase: "nowhere" });
  await config.initRuntimeConfig(invalid);
  expect(config.getApiBase()).toBe("https://old.example");
  await vi.waitFor(() => expect(config.readCachedRuntimeConfig()).toBeNull());

  await startPage();
  await expect(config.initRuntimeConfig(invalid)).rejects.toThrow("config.json is invalid");
});
