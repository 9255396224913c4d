// @ts-check
/** The built app with an account that has been in use for years, for the rows that measure it. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { connectTo } from "./connect.mjs";
import { importBuilt, removeFolder, temporaryFolder } from "./measuring.mjs";
import { DIST } from "./setup.mjs";

const UNDISTURBED = 1500;

/** @typedef {import("playwright-core").Page} Page */
/** @typedef {import("../e2e/long-past").LongPast} LongPast */
/** @typedef {Awaited<ReturnType<typeof openAccount>>} Account */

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
 */
async function openAccount(LongPast, size, endings) {
  const [data, profile] = [temporaryFolder(), temporaryFolder()];
  endings.push(
    () => removeFolder(data),
    () => removeFolder(profile),
  );
  const past = await LongPast.start(data);
  endings.push(() => past.stop());
  let app = startApp(profile, past.origin);
  endings.push(() => app.end());
  const page = await app.page();
  await past.live(page, size);
  await openConversation(page, past.conversations[0] ?? "");
  return {
    page,
    past,
    /** Opens the app anew, and answers how long it took until the conversation showed. */
    async restart() {
      await app.end();
      app = startApp(profile, past.origin);
      // Whoever looks into a browser that is still starting slows it down.
      await setTimeout(UNDISTURBED);
      return (await viewOf(await app.page())) - app.started;
    },
  };
}

/** @param {Page} page */
async function viewOf(page) {
  for (;;) {
    const time = await page.evaluate(() => {
      const [view] = performance.getEntriesByName("vantro:view");
      return view ? performance.timeOrigin + view.startTime : 0;
    });
    if (time > 0) return time;
    await setTimeout(20);
  }
}

/**
 * How long the page's main thread has worked so far, in milliseconds. It is the processor's time: others who use the
 * machine don't count.
 *
 * @param {Page} page
 */
export async function busyTimeOf(page) {
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  return async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return (metrics.find(({ name }) => name === "TaskDuration")?.value ?? 0) * 1000;
  };
}

/**
 * @param {Page} page
 * @param {string} id
 */
export async function openConversation(page, id) {
  await goTo(page, `/dms/c/${id}`);
  await page.locator('[role="log"][aria-busy="false"] .message-row').last().waitFor();
}

/**
 * Opens one conversation after the other, each as soon as the one before shows its messages.
 *
 * @param {Page} page
 * @param {readonly string[]} ids
 */
export async function openEach(page, ids) {
  await page.evaluate(async (conversations) => {
    for (const id of conversations) {
      history.pushState({}, "", `/dms/c/${id}`);
      dispatchEvent(new PopStateEvent("popstate"));
      do await new Promise((done) => window.setTimeout(done, 5));
      while (!document.querySelector('[role="log"][aria-busy="false"] .message-row'));
    }
  }, ids);
}

/**
 * As the browser's own buttons do.
 *
 * @param {Page} page
 * @param {string} address
 */
export async function goTo(page, address) {
  await page.evaluate((path) => {
    history.pushState({}, "", path);
    dispatchEvent(new PopStateEvent("popstate"));
  }, address);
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
  const broken = ended.then(() => Promise.reject(new Error("The app ended by itself")));
  broken.catch(() => {}); // it always ends some time
  return {
    started,
    page: () => Promise.race([findPage(profile), broken]),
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
  const browser = await connectTo(profile);
  for (;;) {
    const page = browser
      .contexts()[0]
      ?.pages()
      .find((candidate) => candidate.url().startsWith("https://"));
    if (page) return page;
    await setTimeout(20);
  }
}
