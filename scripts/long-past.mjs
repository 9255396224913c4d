// @ts-check
/** The built app with an account that has been in use for years, for the rows that measure it. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, readFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { chromium } from "playwright-core";
import { importBuilt, removeFolder, temporaryFolder } from "./measuring.mjs";
import { DIST } from "./setup.mjs";

/** @typedef {import("playwright-core").Page} Page */
/** @typedef {import("../e2e/long-past").LongPast} LongPast */
/** @typedef {{ page: Page; past: LongPast; restart: () => Promise<number> }} Account */

/**
 * One account for each size, open at its newest conversation.
 *
 * @template T
 * @param {readonly import("../e2e/long-past").Size[]} sizes
 * @param {(...accounts: Account[]) => Promise<T>} look
 * @returns {Promise<T>}
 */
export async function withAccounts(sizes, look) {
  const { LongPast } = await importBuilt("e2e/long-past.ts");
  /** @type {(() => Promise<unknown>)[]} */
  const endings = [];
  try {
    return await look(...(await Promise.all(sizes.map((size) => openAccount(LongPast, size, endings)))));
  } finally {
    for (const end of endings.reverse()) await end();
  }
}

/**
 * @param {typeof import("../e2e/long-past").LongPast} LongPast
 * @param {import("../e2e/long-past").Size} size
 * @param {(() => Promise<unknown>)[]} endings
 * @returns {Promise<Account>}
 */
async function openAccount(LongPast, size, endings) {
  const [data, profile] = [temporaryFolder(), temporaryFolder()];
  endings.push(() => removeFolder(data), () => removeFolder(profile));
  const past = await LongPast.start(data);
  endings.push(() => past.stop());
  let app = startApp(profile, past.origin);
  endings.push(() => app.end());
  const page = await app.page();
  await past.live(page, size);
  await openConversation(page, past.conversations[0] ?? "");
  const restart = async () => {
    await app.end();
    app = startApp(profile, past.origin);
    return app.started;
  };
  return { page, past, restart };
}

/**
 * @param {Page} page
 * @param {string} id
 */
export async function openConversation(page, id) {
  await page.locator(`a[href$="/${id}"]`).first().click();
  await page.locator('[role="log"][aria-busy="false"] .message-row').last().waitFor();
}

/**
 * @param {string} profile
 * @param {string} origin
 */
function startApp(profile, origin) {
  const started = Date.now();
  const program = spawn(process.execPath, [join(DIST, "chromium/main.js"), "--inspect"], {
    stdio: ["ignore", "ignore", "inherit"],
    env: {
      ...process.env,
      NODE_EXTRA_CA_CERTS: "",
      // No keys in the keyring of whoever measures.
      DBUS_SESSION_BUS_ADDRESS: "",
      XDG_RUNTIME_DIR: "",
      VANTRO_TEST_USER_DATA: profile,
      VANTRO_TEST_API_ORIGIN: origin,
    },
  });
  const ended = once(program, "exit");
  return {
    started,
    page: () => findPage(profile),
    async end() {
      program.kill("SIGTERM");
      await ended;
      // It names the port of this run.
      await rm(join(profile, "DevToolsActivePort"), { force: true });
    },
  };
}

/** @param {string} profile */
async function findPage(profile) {
  const portFile = join(profile, "DevToolsActivePort");
  while (!existsSync(portFile)) await setTimeout(20);
  const [port] = readFileSync(portFile, "utf8").split("\n");
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  for (;;) {
    const page = browser.contexts()[0]?.pages().find((candidate) => candidate.url().startsWith("https://"));
    if (page) return page;
    await setTimeout(20);
  }
}
