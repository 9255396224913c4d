/** The host's rules, asked from inside the running window. */
import { existsSync } from "node:fs";
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import type { VantroDesktop } from "../desktop/shared/bridge";
import { startTestService, type TestService } from "../service/testing/running";
import { type RunningApp, spawnApp, startApp, temporaryFolder } from "./start-app";

declare global {
  interface Window {
    vantroDesktop?: VantroDesktop;
  }
}

let service: TestService;
let app: RunningApp;
let page: Page;

beforeAll(async () => {
  service = await startTestService();
  app = await startApp({ service });
  page = app.page;
  await page.getByRole("heading", { name: "Sign in to Vantro" }).waitFor();
});
afterAll(async () => {
  await app.stop();
  await service.end();
});

/** The text of the message box that is open, and its buttons. */
async function messageBox(): Promise<Page> {
  const context = app.page.context();
  const open = context.pages().find((other) => other !== page && other.url().startsWith("data:"));
  return open ?? context.waitForEvent("page");
}

/** The command lines of all processes that name this profile. */
async function programsUsing(profile: string): Promise<string[]> {
  const processes = (await readdir("/proc")).filter((name) => /^\d+$/.test(name));
  const commands = processes.map((id) => readFile(`/proc/${id}/cmdline`, "utf8").catch(() => ""));
  return (await Promise.all(commands)).filter((command) => command.includes(profile));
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
    const second = spawnApp({ service, profile: app.profile, arguments: ["vantro://invite/welcome-2027"] });
    await new Promise((done) => second.on("exit", done));
    await expect
      .poll(() => page.evaluate(() => sessionStorage.getItem("vantro.pendingInvite")))
      .toBe("WELCOME-2027");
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
    await box.getByRole("button", { name: "Keep Vantro open" }).click();
    await other.page.evaluate(() => window.vantroDesktop?.setBusy(false));
    // The window goes before the key comes up again.
    await other.page.keyboard.press("Control+Q").catch(() => {});
    expect(await other.ended).toBe(0);
    await expect.poll(() => programsUsing(other.profile)).toEqual([]);
    await other.stop();
  });
});

describe("bad days", () => {
  it("starts with damaged files in its profile", async () => {
    const profile = await temporaryFolder("damaged");
    for (const file of [
      "desktop-preferences.json",
      "device-permissions.json",
      "window.json",
      "update-trust.json",
    ]) {
      await writeFile(join(profile, file), "{ not JSON");
    }
    await mkdir(join(profile, "pending-browser-login.sealed"));
    const damaged = await startApp({ service, profile });
    await damaged.page.getByRole("heading", { name: "Sign in to Vantro" }).waitFor();
    expect(existsSync(join(profile, "window.json"))).toBe(true);
    await damaged.stop();
  });

  it("starts without its service, and tells the page so", async () => {
    const alone = await startApp({ service: { origin: "http://127.0.0.1:9" } });
    const answer = await alone.page.evaluate(async () => {
      const response = await fetch("/v1/server-info");
      return [response.status, await response.text()];
    });
    expect(answer).toEqual([502, "API unavailable"]);
    await alone.stop();
  });

  it("comes back after its page was killed", async () => {
    const killed = await startApp({ service });
    await killed.page.getByRole("heading", { name: "Sign in to Vantro" }).waitFor();
    const session = await killed.page.context().newCDPSession(killed.page);
    session.send("Page.crash").catch(() => {}); // no answer comes from a page that is gone
    await new Promise((done) => killed.page.once("crash", done));
    // Playwright never returns to a page that crashed; a new connection finds it revived.
    const revived = await killed.reconnect();
    await revived.getByRole("heading", { name: "Sign in to Vantro" }).waitFor();
    await killed.stop();
  });
});
