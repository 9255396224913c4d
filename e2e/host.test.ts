/** The host's rules, asked from inside the running window. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdir, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import type { VantroDesktop } from "../desktop/shared/bridge";
import { serviceForFile } from "../service/testing/running";
import { appForFile, programsUsing, type RunningApp, spawnApp, startApp } from "./start-app";

declare global {
  interface Window {
    vantroDesktop?: VantroDesktop;
  }
}

const service = await serviceForFile();
const app = await appForFile({ service });
const { page } = app;
await page.getByRole("heading", { name: "Sign in to Vantro" }).waitFor();

/** The text of the message box that is open, and its buttons. */
async function messageBox(): Promise<Page> {
  const context = app.page.context();
  const open = context.pages().find((other) => other !== page && other.url().startsWith("data:"));
  return open ?? context.waitForEvent("page");
}

describe("the bridge", () => {
  it("is one frozen object, and the page sees nothing behind it", async () => {
    const seen = await page.evaluate(() => {
      const bridge = window.vantroDesktop;
      return {
        frozen: Object.isFrozen(bridge),
        members: Object.keys(bridge ?? {}).length,
        others: Object.getOwnPropertyNames(window).filter((name) =>
          /^(__)?(binding|ipc|electron|require|host)/i.test(name),
        ),
      };
    });
    expect(seen).toEqual({ frozen: true, members: 22, others: [] });
  });

  it("tells the host's state and refuses what doesn't fit", async () => {
    const state = await page.evaluate(() => window.vantroDesktop?.state());
    expect(state).toMatchObject({ isolatedTest: true, busy: false, update: { status: "disabled" } });
    const refusals = await page.evaluate(async () => {
      const bridge = window.vantroDesktop as unknown as Record<string, (value?: unknown) => Promise<unknown>>;
      const attempts: [string, unknown][] = [
        ["setBusy", "true"],
        ["preferences", { cacheMB: "256" }],
        ["captureSources", undefined],
        ["openExternal", "http://example.org/"],
        ["update", "check"],
      ];
      const messages = attempts.map(([name, value]) =>
        bridge[name]?.(value).then(
          () => "accepted",
          (error: Error) => error.message,
        ),
      );
      return Promise.all(messages);
    });
    expect(refusals).toEqual([
      "Invalid operation state",
      "Invalid preference value",
      "Untrusted IPC sender",
      "Only valid HTTPS links can open outside Vantro.",
      "Development build: automatic updates are disabled.",
    ]);
  });
});

describe("the app's own origin", () => {
  it("answers from the package, forwards the API and runs nothing foreign", async () => {
    const answers = await page.evaluate(async () => {
      const status = async (path: string, options?: RequestInit) => (await fetch(path, options)).status;
      const script = (source: string) =>
        new Promise((resolve) => {
          const element = document.createElement("script");
          element.src = source;
          element.onload = () => resolve("ran");
          element.onerror = () => resolve("refused");
          document.head.append(element);
        });
      return {
        api: await status("/v1/server-info"),
        config: (await (await fetch("/config.json")).json()).apiBase,
        post: await status("/config.json", { method: "POST" }),
        worker: await status("/sw.js"),
        outside: await status("/..%2f..%2fpackage.json"),
        apiScript: await script("/v1/server-info"),
        foreignScript: await script("https://example.org/x.js"),
        foreignRequest: await fetch("https://example.org/").catch(() => "refused"),
        evaluated: await Promise.resolve()
          .then(() => new Function("return 1")())
          .catch(() => "refused"),
      };
    });
    expect(answers).toEqual({
      api: 200,
      config: "",
      post: 405,
      worker: 404,
      outside: 404,
      apiScript: "refused",
      foreignScript: "refused",
      foreignRequest: "refused",
      evaluated: "refused",
    });
  });
});

describe("navigation", () => {
  it("asks before a foreign link opens in the browser, and the page stays", async () => {
    const address = page.url();
    await page.evaluate(() => {
      const link = document.createElement("a");
      link.href = "https://elsewhere.example/path";
      document.body.append(link);
      link.click();
      link.remove();
    });
    const box = await messageBox();
    await box.getByText("Open elsewhere.example in your browser?").waitFor();
    await box.getByRole("button", { name: "Cancel" }).click();
    expect(page.url()).toBe(address);
  });

  it("gives no window to pop-ups and no room to foreign frames", async () => {
    const opened = await page.evaluate(() => window.open("https://elsewhere.example/") === null);
    expect(opened).toBe(true);
    const box = await messageBox();
    await box.getByRole("button", { name: "Cancel" }).click();
    await page.evaluate(() => {
      const frame = document.createElement("iframe");
      frame.src = "https://elsewhere.example/";
      document.body.append(frame);
    });
    await page.waitForTimeout(300);
    expect(page.frames().map((frame) => frame.url())).not.toContain("https://elsewhere.example/");
    await page.evaluate(() => document.querySelector("iframe")?.remove());
  });
});

describe("a second start", () => {
  it("hands its link to the first window and opens none", async () => {
    const second = spawnApp(service, app.profile, ["vantro://invite/welcome-2027"]);
    await new Promise((done) => second.on("exit", done));
    await expect
      .poll(() => page.evaluate(() => localStorage.getItem("vantro.pendingInvite")))
      .toMatch(/ WELCOME-2027$/);
    expect(page.url()).toMatch(/\/home$/);
  });
});

describe("leaving", () => {
  it("waits for calls and transfers, and leaves no process behind", async () => {
    const other = await startApp({ service });
    await other.page.getByRole("heading", { name: "Sign in to Vantro" }).waitFor();
    await other.page.evaluate(() => window.vantroDesktop?.setBusy(true));
    await other.page.keyboard.press("Control+Q");
    const box = await other.page.context().waitForEvent("page");
    await box.getByText("Finish calls and transfers before quitting.").waitFor();
    // Either window may be gone before the mouse or the key comes up again.
    await box
      .getByRole("button", { name: "Keep Vantro open" })
      .click()
      .catch(() => {});
    await other.page.evaluate(() => window.vantroDesktop?.setBusy(false));
    await other.page.keyboard.press("Control+Q").catch(() => {});
    expect(await other.ended).toBe(0);
    await expect.poll(() => programsUsing(other.profile)).toEqual([]);
    await other.stop();
  });
});

describe("where no window can be opened", () => {
  it("the app fails, names the display and says Chromium's own reason", async () => {
    const host = spawn(process.execPath, ["dist/chromium/main.js"], {
      stdio: ["ignore", "ignore", "pipe"],
      env: { ...process.env, DISPLAY: ":9999", VANTRO_TEST_USER_DATA: join(app.profile, "unseen") },
    });
    const [said, [code]] = await Promise.all([text(host.stderr), once(host, "exit")]);
    expect(said).toMatch(/^Vantro could not start: The display :9999 doesn't answer\./);
    expect(said).toContain("Missing X server");
    expect([code, said]).toEqual([1, expect.not.stringContaining("Reinstall")]);
  });
});

describe("with damaged files in its profile and without its service", () => {
  let poor: RunningApp;

  beforeAll(async () => {
    poor = await startApp({ service: { origin: "http://127.0.0.1:9" }, prepare: damage });
    await poor.page.getByRole("heading", { name: "Sign in to Vantro" }).waitFor();
  });
  afterAll(() => poor.stop());

  async function damage(profile: string): Promise<void> {
    const files = ["desktop-preferences", "device-permissions", "window", "update-trust"];
    await Promise.all(files.map((name) => writeFile(join(profile, `${name}.json`), "{ not JSON")));
    await mkdir(join(profile, "pending-browser-login.sealed"));
    // As a crash leaves it on a computer that gets another name.
    await symlink("elsewhere-1", join(profile, "SingletonLock"));
  }

  it("the app opens and tells the page what is missing", async () => {
    const answer = await poor.page.evaluate(async () => {
      const response = await fetch("/v1/server-info");
      return [response.status, await response.text()];
    });
    expect(answer).toEqual([502, "API unavailable"]);
  });

  it("a page that was killed comes back", async () => {
    const session = await poor.page.context().newCDPSession(poor.page);
    session.send("Page.crash").catch(() => {}); // no answer comes from a page that is gone
    await new Promise((done) => poor.page.once("crash", done));
    // Playwright never returns to a page that crashed; a new connection finds it revived.
    const revived = await poor.reconnect();
    await revived.getByRole("heading", { name: "Sign in to Vantro" }).waitFor();
  });
});
